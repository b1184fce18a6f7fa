/*
 * Shows the page of an imported book from its library entry: cover, facts and two buttons, with
 * nothing loaded from the service. The component redraws with the library, and the state it owns
 * looks the entry up each time. The file's size arrives separately, so the facts can appear before
 * it.
 */
import { CoreScope } from '../../../app/core_scope.ts';
import { openReader } from '../../../app/routes.tsx';
import { importedBookAuthorForDisplay } from '../../../data/import/import_messages.ts';
import { LibraryBook } from '../../../data/library/library_book.ts';
import { FilledButton, SecondaryActionButton } from '../../../ui/controls/buttons.tsx';
import { AppCard } from '../../../ui/pages/app_card.tsx';
import { ErrorState } from '../../../ui/pages/error_state.tsx';
import { useNotifier, useOwned } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { formatAddedAt, formatFileSize, formatLanguage } from './book_format.ts';
import styles from './book_sections.module.css';
import { continueLabel, CoverBlock, DetailLayout } from './detail_layout.tsx';
import { ImportedDetailState } from './imported_detail_state.ts';

export function ImportedBookBody({ id }: { readonly id: string }) {
  const context = useViewContext();
  const { tr, isEnglish } = context;
  // Needed because the state doesn't notify when the entry changes. Without it the progress on the
  // button would stay as it was.
  useNotifier(CoreScope.of(context).library);
  // Taking `entry` out runs its getter on each render, so it is current. `remove` is an arrow
  // function and keeps its `this` when passed on alone.
  const { entry, fileSize, remove } = useOwned(() => new ImportedDetailState(context, id));
  // An id the library doesn't hold ends here, with no retry action given, as there is nothing to
  // load.
  if (!entry) {
    return (
      <DetailLayout>
        <ErrorState
          alone
          message={tr(`找不到这本导入书（${id}）`, `Imported book not found (${id})`)}
          retryTestId="error-retry"
        />
      </DetailLayout>
    );
  }

  const author = importedBookAuthorForDisplay(entry.author, isEnglish);
  // The labels also serve as React keys, so they must differ from one another in both languages. A
  // size that is still unknown counts as 0, which is formatted as a dash.
  const facts = [
    [tr('语言', 'Language'), formatLanguage(entry.lang, isEnglish)],
    [tr('文件大小', 'File size'), formatFileSize(fileSize.value ?? 0)],
    [tr('加入时间', 'Date added'), formatAddedAt(entry.addedAt)],
  ];
  // The cover gets a copy of the entry with the author as displayed; the library's own entry keeps
  // its author. The label for reading on is undefined at progress 0, so a plain text stands in.
  return (
    <DetailLayout
      coverBlock={<CoverBlock book={new LibraryBook({ ...entry, author })} authorLine={author} />}
      buttons={
        <>
          <SecondaryActionButton label={tr('移出书架', 'Remove from bookshelf')} onTap={remove} />
          <FilledButton
            label={continueLabel(context, entry.progress) ?? tr('继续阅读', 'Continue reading')}
            onTap={() => void openReader(context, entry.toShelfBook())}
          />
        </>
      }
    >
      <AppCard radius={12} padding="0 16px">
        <dl className={styles.facts}>
          {facts.map(([label, value]) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
      </AppCard>
      <p className={styles.remark}>
        {tr('导入书没有评分和推荐', 'Imported books do not have ratings or recommendations')}
      </p>
    </DetailLayout>
  );
}
