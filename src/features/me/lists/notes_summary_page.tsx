/*
 * Shows how many excerpts, notes or bookmarks lie in each of the reader's books, one kind per tab,
 * with totals in the title. One OwnerListState holds the load and the search; tabs, totals and the
 * shown tab are worked out from it on each render. NoteBooks narrows the tab's books by the
 * search, and a tapped card leads to that book's notes, perhaps on into the book, and then reloads
 * the counts. A load that failed in part is shown under a banner, while one that failed wholly
 * gives way to an error with a retry.
 */
import { useState } from 'react';
import { AppScope } from '../../../app/app_scope.ts';
import { openBookNotes } from '../../../app/routes.tsx';
import type { LanguageContext } from '../../../common/app_language.ts';
import { englishNoun } from '../../../common/format/english_count.ts';
import { formatReadingDuration } from '../../../common/format/format_reading_duration.ts';
import { sum } from '../../../common/sum.ts';
import { SecondaryActionButton } from '../../../ui/controls/buttons.tsx';
import { CapsuleSelector } from '../../../ui/controls/capsule_selector.tsx';
import { Icon } from '../../../ui/controls/icons.tsx';
import { SteppedList } from '../../../ui/lists/stepped_list.tsx';
import { EmptyState } from '../../../ui/pages/empty_state.tsx';
import { ErrorState } from '../../../ui/pages/error_state.tsx';
import { LoadingState } from '../../../ui/pages/loading_state.tsx';
import { PageScaffold } from '../../../ui/pages/page_scaffold.tsx';
import { useOwned } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { BookCard, ListHead, SearchToggle, tabLabel, TwoLineTitle } from './list_elements.tsx';
import { shownTitle } from './listed_book.ts';
import styles from './lists.module.css';
import {
  loadNotesByBook,
  type NoteBook,
  type NotesLoad,
  type NotesSource,
  type NotesSummaryTab,
  notesTabs,
} from './notes_by_book.ts';
import { openOwnBook } from './open_own_book.ts';
import { OwnerListState } from './owner_list_state.ts';

interface TabProps {
  readonly state: OwnerListState<NotesLoad>;
  readonly tab: NotesSummaryTab;
}

/**
 * Chinese first, then the English singular: unitLabel takes the pair apart by position.
 */
const units = { excerpts: ['摘录', 'Highlight'], notes: ['笔记', 'Note'], bookmarks: ['书签', 'Bookmark'] } as const;

/** A heading, or what stands after that number. */
function unitLabel({ tr }: LanguageContext, tab: NotesSummaryTab, count = 0): string {
  const [chinese, english] = units[tab];
  return tr(chinese, englishNoun(count, english));
}

/** How many excerpts, notes and bookmarks the reader has in each book. */
export function NotesSummaryPage({ initialTab }: { readonly initialTab?: NotesSummaryTab }) {
  const context = useViewContext();
  const { tr } = context;
  const scope = AppScope.of(context);
  // The state starts loading in its own constructor, so the page needs no effect for it.
  const state = useOwned(() => new OwnerListState(scope, loadNotesByBook));
  // Stays undefined until a tab is given or tapped, which lets the shown tab follow the data until
  // then.
  const [chosen, choose] = useState(initialTab);

  const { value, loading } = state.data;
  // A load in which all sources failed counts as none; otherwise the page would claim zero of
  // everything instead of showing the error.
  const load = value?.allFailed ? undefined : value;
  const booksOf = (tab: NotesSummaryTab) => load?.books[tab] ?? [];
  const totalOf = (tab: NotesSummaryTab) => sum(booksOf(tab).map(({ count }) => count));
  // Without a choice, the first kind that has any: 0 notes and 3 excerpts open the excerpts. While
  // nothing is loaded all totals are 0, and the notes stand in.
  const tab = chosen ?? (['notes', 'excerpts', 'bookmarks'] as const).find((other) => totalOf(other) > 0) ?? 'notes';
  // Both figures cover the whole tab. A search shortens the list below but leaves the title as it
  // is.
  const [total, bookCount] = [totalOf(tab), booksOf(tab).length];
  const unit = unitLabel(context, tab, total);
  const tabs = notesTabs.map((other) => ({
    value: other,
    label: tabLabel(unitLabel(context, other), totalOf(other)),
    key: `summary-tab-${other}`,
  }));
  const failure =
    scope.edition === 'reader'
      ? tr('笔记加载失败，请重试', 'Could not load notes. Try again.')
      : tr('笔记加载失败，请检查网络', 'Could not load notes. Check your connection.');

  // A usable load takes precedence over the loading flag, so a reload does not hide a list that is
  // still held. The spinner and the error share the case without one.
  return (
    <PageScaffold
      titleBlock={
        <TwoLineTitle
          title={unitLabel(context, tab)}
          subtitle={tr(`${total}个${unit} · 留在了${bookCount}本书上`, `${total} ${unit} · Books: ${bookCount}`)}
          testIds={['notes-summary-title', 'notes-summary-subtitle']}
        />
      }
      actions={<SearchToggle state={state} testId="notes-summary-search-toggle" />}
      barBottom={
        load && (
          <ListHead state={state} testId="notes-summary-search-field">
            <CapsuleSelector options={tabs} selected={tab} onChanged={choose} />
          </ListHead>
        )
      }
      padding="4px 16px 24px"
      wide
    >
      {load && load.failed.length > 0 && (
        <PartialBanner failed={load.failed} onRetry={loading ? undefined : state.reload} />
      )}
      {load && <NoteBooks state={state} tab={tab} load={load} />}
      {!load &&
        (loading ? (
          <LoadingState />
        ) : (
          <ErrorState alone message={failure} retryTestId="error-retry" onRetry={state.reload} />
        ))}
    </PageScaffold>
  );
}

function PartialBanner({
  failed,
  onRetry,
}: {
  readonly failed: readonly NotesSource[];
  /**
   * Undefined while a load is running, so that the button cannot start another.
   */
  readonly onRetry: (() => void) | undefined;
}) {
  const { tr } = useViewContext();
  const labels = {
    cloudBookmarks: tr('云端书签', 'Cloud bookmarks'),
    localBookmarks: tr('本机书签', 'Local bookmarks'),
    savedSentences: tr('收藏句', 'Saved sentences'),
    personalNotes: tr('个人笔记', 'Personal notes'),
  };
  // With localBookmarks and personalNotes failed, the English banner reads "Could not load Local
  // bookmarks, Personal notes."
  const names = failed.map((source) => labels[source]).join(tr('、', ', '));
  return (
    <div className={styles.banner} data-testid="notes-partial">
      <Icon name="alert" size={20} />
      <p role="alert">{tr(`${names}加载失败，计数可能不全`, `Could not load ${names}. Totals may be incomplete.`)}</p>
      <SecondaryActionButton label={tr('重试', 'Retry')} testId="notes-retry" onTap={onRetry} />
    </div>
  );
}

function NoteBooks({ state, tab, load }: TabProps & { readonly load: NotesLoad }) {
  const context = useViewContext();
  const { tr } = context;
  const books = state.matching(context, load.books[tab]);
  // When a source failed, an empty list stays bare: "No notes yet" could be untrue, as the missing
  // ones may belong to that source.
  if (books.length > 0 || load.failed.length > 0) {
    // The tab as key makes React mount a new list on a change of tab, so nothing of the old list's
    // progress carries over.
    return (
      <div data-testid={`notes-summary-list-${tab}`}>
        <SteppedList key={tab} items={books}>
          {(book) => <NoteBookCard key={book.id} state={state} tab={tab} book={book} />}
        </SteppedList>
      </div>
    );
  }
  const unit = unitLabel(context, tab);
  // Trimmed as in matching(): a query of blanks filters nothing, so an empty list then means no
  // books at all, not a failed search.
  return state.query.trim() === '' ? (
    <EmptyState
      alone
      title={tr(`还没有${unit}`, `No ${unit} yet`)}
      message={tab === 'bookmarks' ? tr('在阅读页下拉即可添加', 'Pull down while reading to add one') : undefined}
    />
  ) : (
    <EmptyState alone title={tr('没有匹配的书籍', 'No matching books')} />
  );
}

function NoteBookCard({ state, tab, book }: TabProps & { readonly book: NoteBook }) {
  const context = useViewContext();
  const { tr } = context;
  const { id, count, status, seconds } = book;
  const statusLabels = { finished: tr('读完', 'Finished'), reading: tr('在读', 'Reading') };
  // A book with less than a second of reading, 0 included, is shown as one minute.
  const time = seconds < 1 ? tr('1分钟', '1m') : formatReadingDuration(seconds, { english: context.isEnglish });
  // Each step waits for the one before. The reload comes last and also runs when no place was
  // picked, since the notes may have changed on the screen just left.
  const open = async () => {
    const bookTitle = shownTitle(context, book);
    // The tab is handed over as its position in notesTabs, so reordering that array changes which
    // tab is asked for.
    const cfi = await openBookNotes(context, { bookTitle, bookKey: id, initialTab: notesTabs.indexOf(tab) });
    // The page may have gone while the notes were open; then there is nothing left to open the
    // book from.
    if (cfi && context.mounted) await openOwnBook(context, id, cfi);
    await state.reload();
  };
  return (
    <BookCard
      book={book}
      heading={
        <span className={styles.count}>
          <b data-testid={`notes-book-count-${id}`}>{count}</b>
          {tr(' 个', ' ') + unitLabel(context, tab, count)}
        </span>
      }
      footnote={status ? `${statusLabels[status]} · ${time}` : time}
      testId={`notes-book-card-${id}`}
      onTap={open}
    />
  );
}
