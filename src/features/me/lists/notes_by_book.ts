import type { AppScope } from '../../../app/app_scope.ts';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import { FormatError } from '../../../common/errors.ts';
import { asObject, textForm } from '../../../common/json_values.ts';
import { recordOf } from '../../../common/record_of.ts';
import { classifyReadingBooks } from '../../../data/reading/reading_stats.ts';
import { isImportedBook } from '../../../data/records/book_key.ts';
import { deviceBookmarkCounts, importedIds } from '../me_figures.ts';
import { completed, hasTitle, type ListedBook, listedBook } from './listed_book.ts';

/** In the order of a book's own notes page. */
export const notesTabs = ['excerpts', 'notes', 'bookmarks'] as const;
export type NotesSummaryTab = (typeof notesTabs)[number];

export interface NoteBook extends ListedBook {
  readonly count: number;
  readonly status: 'reading' | 'finished' | undefined;
  readonly seconds: number;
}

export interface NotesLoad {
  /** Those with the most first. */
  readonly books: Readonly<Record<NotesSummaryTab, readonly NoteBook[]>>;
  readonly failed: readonly NotesSource[];
  readonly allFailed: boolean;
}

type Add = (tab: NotesSummaryTab, bookKey: string, count: number) => void;

/** What a source has counted before it fails stays counted. */
const sources = {
  async cloudBookmarks({ edition, catalogRepository }: AppScope, add: Add) {
    if (edition === 'reader') return;
    const { list, total } = await catalogRepository.bookmarks();
    if (!Array.isArray(list) || (typeof total === 'number' && Math.trunc(total) !== list.length)) {
      throw new FormatError('书签列表无效');
    }
    for (const item of list.map(asObject)) {
      if (!item) throw new FormatError('书签条目无效');
      add('bookmarks', textForm(item['book_id']), 1);
    }
  },
  async localBookmarks(scope: AppScope, add: Add) {
    for (const [bookKey, count] of await deviceBookmarkCounts(scope)) add('bookmarks', bookKey, count);
    for (const [bookKey, count] of await scope.excerpts.countByBook(importedIds(scope)))
      add('excerpts', bookKey, count);
  },
  async savedSentences({ vocabRepository }: AppScope, add: Add) {
    for (const { bookId, count } of await vocabRepository.sentenceBooks()) add('excerpts', bookId, count);
  },
  async personalNotes({ edition, notes }: AppScope, add: Add) {
    for (const [bookKey, count] of await notes.countByBook({ includeCloud: edition !== 'reader' }))
      add('notes', bookKey, count);
  },
};

export type NotesSource = keyof typeof sources;

export async function loadNotesByBook(scope: AppScope): Promise<NotesLoad> {
  const counts = recordOf(notesTabs, () => new Map<string, number>());
  const add: Add = (tab, bookKey, count) => {
    if (bookKey !== '' && count > 0) counts[tab].set(bookKey, (counts[tab].get(bookKey) ?? 0) + count);
  };
  const names = Object.keys(sources) as NotesSource[];
  const outcomes = await Promise.allSettled(names.map((name) => sources[name](scope, add)));
  const failed = names.filter((_, index) => outcomes[index]!.status === 'rejected');

  const described = await describeBooks(scope, new Set(notesTabs.flatMap((tab) => [...counts[tab].keys()])));
  const totals = await scope.readingStats.bookTotals().catch(() => undefined);
  const { finished, reading } = classifyReadingBooks(scope.library.books, []);
  const noteBook = ([id, count]: [string, number]): NoteBook => ({
    ...described.get(id)!,
    count,
    status: finished.has(id) ? 'finished' : reading.has(id) ? 'reading' : undefined,
    seconds: totals?.get(id) ?? totals?.get(`srv_${id}`) ?? 0,
  });
  return {
    books: recordOf(notesTabs, (tab) => Array.from(counts[tab], noteBook).sort((a, b) => b.count - a.count)),
    failed,
    allFailed: failed.length === names.length,
  };
}

/** Titles and covers from the library, else from the catalogue; of a deleted import the reading records know the title. */
async function describeBooks(scope: AppScope, ids: ReadonlySet<string>): Promise<ReadonlyMap<string, ListedBook>> {
  const known = new Map(scope.library.books.map(listedBook).map((book) => [book.id, book]));
  const records = scope.makeLearningStore();
  const describe = async (id: string): Promise<ListedBook> => {
    const book = known.get(id) ?? { id, title: '', titleZh: '', coverUrl: '' };
    try {
      if (isImportedBook(id)) {
        return hasTitle(book) ? book : { ...book, title: (await records.listRounds({ bookKey: id }))[0]?.title ?? '' };
      }
      if (scope.edition === 'reader' || (hasTitle(book) && book.coverUrl !== '')) return book;
      return completed(book, (await scope.bookRepository.getBook(id)).book);
    } catch (error) {
      debugLog(`A book stays without its title: ${describeError(error)}`);
      return book;
    }
  };
  const described = await Promise.all(Array.from(ids, describe));
  records.dispose();
  return new Map(described.map((book) => [book.id, book]));
}
