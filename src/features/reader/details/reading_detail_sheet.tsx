import { useEffect, useRef } from 'react';
import { AppScope } from '../../../app/app_scope.ts';
import { importedBookAuthorForDisplay } from '../../../data/import/import_messages.ts';
import { ReadingCompletionSummary } from '../../../data/reading/reading_detail_data.ts';
import type { ReadingLearningStore } from '../../../data/reading/reading_learning_store.ts';
import { BookCover } from '../../../ui/books/book_cover.tsx';
import { Icon, type IconName } from '../../../ui/controls/icons.tsx';
import { showVunaPanelSheet } from '../../../ui/layers/panel_sheet.tsx';
import { showVunaToast } from '../../../ui/layers/vuna_toast.tsx';
import { LoadingRow } from '../../../ui/pages/loading_row.tsx';
import { useOwned, useSelected } from '../../../ui/use_notifier.ts';
import { useViewContext, type ViewContext } from '../../../ui/view_context.ts';
import styles from './reading_detail_sheet.module.css';
import { type ChangeOutcome, type DetailedBook, ReadingDetailState } from './reading_detail_state.ts';
import { ReadingFigures } from './reading_figures.tsx';

const extents = [0.95];

export interface ReadingDetailOptions {
  readonly book: DetailedBook;
  readonly store: ReadingLearningStore;
  readonly onFinishedChanged?: ((finished: boolean) => void) | undefined;
  /** A new round has begun, and the library has the book at its beginning. */
  readonly onReread: () => unknown;
}

export interface ReadingDetailSheetProps extends ReadingDetailOptions {
  /** Another one loads the details again. */
  readonly reloadToken?: number;
}

/** The details in a sheet, which closes itself when a new round has begun. */
export function showReadingDetailSheet(
  context: ViewContext,
  { key, onReread, ...options }: ReadingDetailOptions & { readonly key?: string },
): Promise<void> {
  const build = ({ route }: ViewContext) => (
    <ReadingDetailSheet
      {...options}
      onReread={() => {
        route.close();
        return onReread();
      }}
    />
  );
  const label = context.tr('阅读明细', 'Reading details');
  return showVunaPanelSheet(context, build, { ...(key && { key }), label, handle: true, extents });
}

/** One book's status and what its reading has added up to. It scrolls by itself. */
export function ReadingDetailSheet(props: ReadingDetailSheetProps) {
  const { book, store, reloadToken, onFinishedChanged, onReread } = props;
  const context = useViewContext();
  const { tr } = context;
  const { library, promptStore, bookRepository } = AppScope.of(context);
  const state = useOwned(() => new ReadingDetailState(book.bookKey, book.libraryId, { store, library, promptStore }));
  const finished = useSelected(library, () => state.finished);
  const isInLibrary = useSelected(library, () => state.isInLibrary);
  const loadedFor = useRef(reloadToken);
  useEffect(() => {
    if (loadedFor.current !== reloadToken) void state.refresh();
    loadedFor.current = reloadToken;
  }, [state, reloadToken]);

  const succeeds = async (change: Promise<ChangeOutcome>) => {
    const outcome = await change;
    if (outcome === 'failed')
      showVunaToast(context, tr('操作失败，请稍后重试', 'Something went wrong. Try again later.'));
    return outcome === 'done';
  };
  const setFinished = async (next: boolean) => {
    if (await succeeds(state.setFinished(next))) onFinishedChanged?.(next);
  };
  const reread = async () => {
    if (!(await succeeds(state.reread(book))) || !context.mounted) return;
    onFinishedChanged?.(false);
    await onReread();
  };

  const { data, busy } = state;
  const { count } = new ReadingCompletionSummary(data?.rounds ?? []);
  const author = importedBookAuthorForDisplay(book.author, context.isEnglish);
  return (
    <div className={styles.list} data-testid="reading-detail-sheet">
      <header className={`${styles.card} ${styles.header}`}>
        <div>
          <h2 dir="auto" data-testid="reading-detail-title">
            {book.title}
          </h2>
          {author && (
            <p className={styles.author} data-testid="reading-detail-author">
              {author}
            </p>
          )}
          <p className={styles.quiet}>{tr('阅读明细', 'Reading details')}</p>
        </div>
        <div className={styles.cover} data-testid="reading-detail-cover">
          <BookCover
            coverUrl={book.coverUrl}
            title={book.title}
            author={author}
            resolver={bookRepository.resolveUrl}
            headers={bookRepository.authHeaders}
          />
        </div>
        <div className={styles.actions} aria-busy={busy}>
          <StatusButton
            icon="book"
            label={tr('在读', 'Reading')}
            selected={!finished}
            onTap={() => setFinished(false)}
            testId="reading-detail-status-reading"
          />
          <StatusButton
            icon="check-circle"
            label={count > 0 ? tr(`读完（${count}）`, `Finished (${count})`) : tr('读完', 'Finished')}
            selected={finished}
            onTap={() => setFinished(true)}
            testId="reading-detail-status-finished"
          />
          {isInLibrary && (
            <StatusButton
              icon="replay"
              label={tr('重新阅读', 'Read again')}
              onTap={reread}
              testId="reading-detail-action-reread"
            />
          )}
        </div>
      </header>
      {data ? (
        <ReadingFigures data={data} roundId={state.roundId} onRound={state.selectRound} />
      ) : state.failed ? (
        <p className={styles.card} role="alert">
          {tr('阅读明细加载失败，请重新打开重试', "Couldn't load reading details. Reopen to try again.")}
        </p>
      ) : (
        <div className={styles.card}>
          <LoadingRow />
        </div>
      )}
    </div>
  );
}

interface StatusButtonProps {
  /** Gives way to a check while the button is selected. */
  readonly icon: IconName;
  readonly label: string;
  readonly selected?: boolean;
  readonly onTap: () => void;
  readonly testId: string;
}

function StatusButton({ icon, label, selected, onTap, testId }: StatusButtonProps) {
  return (
    <button type="button" aria-pressed={selected} data-testid={testId} onClick={onTap}>
      {selected ? (
        <span className={styles.checked}>
          <Icon name="check" size={10} strokeWidth={3.5} />
        </span>
      ) : (
        <Icon name={icon} size={15} />
      )}
      <span className={styles.label}>{label}</span>
    </button>
  );
}
