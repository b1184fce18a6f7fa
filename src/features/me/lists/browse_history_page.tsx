import { AppScope } from '../../../app/app_scope.ts';
import { ScopedCover } from '../../../app/scoped_cover.tsx';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import { groupBy } from '../../../common/group_by.ts';
import { importedBookAuthorForDisplay } from '../../../data/import/import_messages.ts';
import { TextButton } from '../../../ui/controls/buttons.tsx';
import { showVunaToast } from '../../../ui/layers/vuna_toast.tsx';
import { EmptyState } from '../../../ui/pages/empty_state.tsx';
import { PageScaffold } from '../../../ui/pages/page_scaffold.tsx';
import { useNotifier } from '../../../ui/use_notifier.ts';
import { useToday } from '../../../ui/use_today.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import styles from './lists.module.css';
import { visitBook } from './open_own_book.ts';
import { visitPeriod, visitPeriods } from './visit_period.ts';

export function BrowseHistoryPage() {
  const context = useViewContext();
  const { tr, isEnglish } = context;
  const history = useNotifier(AppScope.of(context).browseHistory);
  const today = useToday();
  const groups = groupBy(history.entries, ({ at }) => visitPeriod(at, today));
  const labels = { today: tr('今天', 'Today'), week: tr('本周', 'This week'), earlier: tr('更早', 'Earlier') };
  const clear = () =>
    history.clear().catch((error: unknown) => {
      debugLog(`The history was not cleared: ${describeError(error)}`);
      showVunaToast(context, tr('清空失败，请重试', 'Could not clear the history. Try again.'));
    });

  return (
    <PageScaffold
      title={tr('浏览记录', 'Browsing history')}
      actions={<TextButton label={tr('清空', 'Clear')} testId="browse-clear" onTap={clear} />}
      padding="0 16px 24px"
      wide
    >
      {groups.size === 0 && <EmptyState alone title={tr('暂无浏览记录', 'No browsing history yet')} />}
      {visitPeriods
        .filter((period) => groups.has(period))
        .map((period) => (
          <section key={period} className={styles.period}>
            <h2>{labels[period]}</h2>
            {groups.get(period)!.map(({ id, title, author, coverUrl, at }) => (
              <button
                key={`${id} ${at.getTime()}`}
                type="button"
                className={styles.visit}
                onClick={() => visitBook(context, id)}
              >
                <span className={styles.cover}>
                  <ScopedCover coverUrl={coverUrl} title={title} />
                </span>
                <span className={styles.lines}>
                  <span className={styles.bookTitle}>{title}</span>
                  {author && <span className={styles.footnote}>{importedBookAuthorForDisplay(author, isEnglish)}</span>}
                </span>
              </button>
            ))}
          </section>
        ))}
    </PageScaffold>
  );
}
