import { useEffect } from 'react';
import { CoreScope } from '../../app/core_scope.ts';
import { bookLanguageName } from '../../common/book_language.ts';
import { extensionOf } from '../../data/import/book_file.ts';
import { bookImportErrorText, importedBookAuthorForDisplay, unknownAuthor } from '../../data/import/import_messages.ts';
import type { ShelfBook } from '../../data/library/shelf_book.ts';
import { BookCover } from '../../ui/books/book_cover.tsx';
import { FilledButton, SecondaryActionButton, Spinner } from '../../ui/controls/buttons.tsx';
import { DialogFrame, showVunaDialog } from '../../ui/layers/vuna_dialog.tsx';
import { useNotifier, useSelected } from '../../ui/use_notifier.ts';
import { useBackHandler, useViewContext, type ViewContext } from '../../ui/view_context.ts';
import type { ReceivedBook, SavedBook } from './received_book.ts';
import styles from './received_book_dialog.module.css';

/** Shows how a handed-over file fares; gives its book when the reader wants to begin. */
export function showReceivedBookDialog(context: ViewContext, received: ReceivedBook): Promise<ShelfBook | undefined> {
  return showVunaDialog(context, () => <ReceivedBookDialog received={received} />, {
    key: 'received-book-dialog',
    routeName: '/received-book',
    tapOutsideCloses: false,
    maxWidth: 440,
  });
}

function ReceivedBookDialog({ received }: { readonly received: ReceivedBook }) {
  const context = useViewContext();
  const { tr, route } = context;
  const { answer, result, error, file, retry } = useNotifier(received);
  const busy = received.busy || answer !== undefined;
  const isCurrent = useSelected(CoreScope.of(context).library, received.isCurrent);
  useBackHandler(() => received.busy);
  useEffect(() => {
    if (!isCurrent) route.close();
    else if (answer) route.close(answer.book);
  }, [isCurrent, answer, route]);

  const failed = error !== undefined;
  const ended = failed ? tr('无法导入', 'Could not import') : tr('书籍已就绪', 'Book ready');
  return (
    <DialogFrame
      title={busy ? tr('正在准备书籍', 'Preparing book') : ended}
      actions={
        <>
          <SecondaryActionButton
            label={tr('关闭', 'Close')}
            testId="received-book-close"
            onTap={busy ? undefined : () => route.close()}
          />
          <FilledButton
            label={failed ? tr('重试', 'Retry') : tr('开始阅读', 'Start reading')}
            testId="received-book-read"
            onTap={failed ? retry : result && (() => route.close(result.book))}
          />
        </>
      }
    >
      <div aria-live="polite">
        {busy && (
          <div className={styles.preparing}>
            <Spinner size={32} />
            <p>{tr('正在校验并保存到阅读列表…', 'Checking and saving the book…')}</p>
          </div>
        )}
        {failed && (
          <div className={styles.failed}>
            <p>{bookImportErrorText(error, context.isEnglish)}</p>
            <p>{file.name}</p>
          </div>
        )}
        {result && <Saved {...result} />}
      </div>
    </DialogFrame>
  );
}

function Saved({ book, existing, fileName }: SavedBook) {
  const { tr, isEnglish } = useViewContext();
  const { coverUrl, title, author } = book;
  const format = extensionOf(fileName) === 'txt' ? 'TXT' : 'EPUB';
  return (
    <div className={styles.saved}>
      <div className={styles.cover} aria-hidden="true">
        <BookCover coverUrl={coverUrl} title={title} author={importedBookAuthorForDisplay(author, isEnglish)} />
      </div>
      <h3 data-testid="received-book-title">{title}</h3>
      <p>{author === '' || author === unknownAuthor ? tr('作者未标注', 'Unknown author') : author}</p>
      <p className={styles.kind}>{`${bookLanguageName(book.lang, { english: isEnglish })} · ${format}`}</p>
      <p className={styles.note} data-testid="received-book-saved">
        {existing
          ? tr('已在阅读列表，保留原有进度和笔记', 'Already in your library. Progress and notes were kept.')
          : tr('已加入阅读列表，关闭后也可随时阅读', 'Added to your library. Open it any time.')}
      </p>
    </div>
  );
}
