/*
 * Takes the reader from a work in the guide back into a copy of it that was already started. No
 * copy means nothing happens, one opens directly, and several bring up a sheet that closes with
 * the id of the chosen copy. The account and the library can change while the sheet is open, so
 * the owner is checked and the copies are looked up again before anything opens. The sheet runs
 * the same owner check on each render.
 */
import { AppScope } from '../../../app/app_scope.ts';
import { openLibraryBook } from '../../../app/open_library_book.ts';
import { formatDate } from '../../../common/format/format_date.ts';
import type { LibraryBook } from '../../../data/library/library_book.ts';
import type { GuideItem } from '../../../data/reading_guide/guide_item.ts';
import { BookCover } from '../../../ui/books/book_cover.tsx';
import { showVunaPanelSheet } from '../../../ui/layers/panel_sheet.tsx';
import { showVunaToast } from '../../../ui/layers/vuna_toast.tsx';
import { useNotifier } from '../../../ui/use_notifier.ts';
import { useViewContext, type ViewContext } from '../../../ui/view_context.ts';
import guideStyles from '../guide.module.css';
import { resumableCopies } from '../resumable_books.ts';
import styles from './detail.module.css';

/** Opens the reader's started copy of a work; asks which where there are several. */
export async function continueReading(context: ViewContext, item: GuideItem): Promise<void> {
  const { library, session } = AppScope.of(context);
  // Taken once at the start; everything after the sheet is compared with this scope, not with
  // whichever account is current by then.
  const scope = session.localScope;
  // Both parts are needed: the session must still be in the captured scope, and the library must
  // hold the books of that same user.
  const sameOwner = () => scope.isCurrent(session) && library.ownerId === scope.userId;
  const copies = resumableCopies(library, scope.userId, item);
  // With no copy, the first entry is undefined and the function ends without a message.
  if (copies.length <= 1) return copies[0] && openLibraryBook(context, copies[0]);

  const title = context.tr('选择继续阅读的副本', 'Choose a copy to resume');
  const id = await showVunaPanelSheet<string>(context, () => <CopySheet {...{ title, copies, sameOwner }} />, {
    label: title,
    handle: true,
    maxExtent: 0.65,
  });
  // An undefined id means the sheet was closed without a choice. An unmounted page or a changed
  // account also ends here, before another user's library is searched.
  if (id === undefined || !context.mounted || !sameOwner()) return;
  // Looks for the id in a fresh list, because the copy may have been removed or changed while the
  // sheet was open. If it is no longer there, the reader is told instead of being sent to a
  // missing book.
  const chosen = resumableCopies(library, scope.userId, item).find((copy) => copy.id === id);
  if (chosen) openLibraryBook(context, chosen);
  else
    showVunaToast(context, context.tr('所选副本已不在继续阅读列表中', 'This copy is no longer available to resume.'));
}

/**
 * The copies are those found when the sheet was opened; the list is not updated while it is shown.
 */
interface CopySheetProps {
  readonly title: string;
  readonly copies: readonly LibraryBook[];
  readonly sameOwner: () => boolean;
}

function CopySheet({ title, copies, sameOwner }: CopySheetProps) {
  const context = useViewContext();
  const { tr, route } = context;
  const { library, session } = AppScope.of(context);
  // Subscribing to both redraws the sheet when either changes, which is what makes the owner check
  // below take effect. The hooks have to stay above the early return, as React needs them in the
  // same order on every render.
  useNotifier(library);
  useNotifier(session);
  if (!sameOwner()) {
    return (
      <p className={guideStyles.sheetRow} role="alert">
        {tr('账号已切换，请关闭后重试', 'Your account changed. Close this sheet and try again.')}
      </p>
    );
  }
  // The number in front of the title tells apart copies with the same name. Cover addresses that
  // don't start with "local:" are passed on as empty. A fraction of 0.456 reads "46% read", and
  // dates that are missing leave out their line.
  return (
    <>
      <h2 className={guideStyles.sheetTitle}>{title}</h2>
      {copies.map((copy, index) => (
        <button
          key={copy.id}
          type="button"
          className={guideStyles.sheetRow}
          data-testid={`guide-resume-${copy.id}`}
          onClick={() => route.close(copy.id)}
        >
          <span className={styles.copyCover} aria-hidden="true">
            <BookCover
              coverUrl={copy.coverUrl.startsWith('local:') ? copy.coverUrl : ''}
              title={copy.displayTitle}
              author={copy.author}
              radius={4}
            />
          </span>
          <span>
            {`${tr('副本', 'Copy')} ${index + 1} · ${copy.displayTitle}`}
            <small>{tr(copy.statusLabel, `${Math.round(copy.fraction * 100)}% read`)}</small>
            {copy.lastOpenedAt && <small>{`${tr('最近阅读', 'Last read')} ${dateAndTime(copy.lastOpenedAt)}`}</small>}
            {copy.addedAt && <small>{`${tr('导入时间', 'Imported')} ${dateAndTime(copy.addedAt)}`}</small>}
          </span>
        </button>
      ))}
    </>
  );
}

/**
 * The time follows the device's own locale, because none is given, and leaves out the seconds.
 */
function dateAndTime(time: Date): string {
  return `${formatDate(time)} ${time.toLocaleTimeString(undefined, { timeStyle: 'short' })}`;
}
