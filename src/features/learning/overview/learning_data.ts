import { normalizeBookLanguage } from '../../../common/book_language.ts';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import { sum } from '../../../common/sum.ts';
import type { BookSummary } from '../../../data/catalog/book_summary.ts';
import type { HttpBookRepository } from '../../../data/library/book_repository.ts';
import type { LibraryBook } from '../../../data/library/library_book.ts';
import type { LibraryController } from '../../../data/library/library_controller.ts';
import type { SecondsByBookDay } from '../../../data/reading/reading_activity.ts';
import type { ReadingLearningStore } from '../../../data/reading/reading_learning_store.ts';
import type { ReadingMetricDay } from '../../../data/reading/reading_metric_day.ts';
import { ReadingRound } from '../../../data/reading/reading_round.ts';
import { isCatalogBook } from '../../../data/records/book_key.ts';
import { booksByKey } from '../books_by_key.ts';

/** The chart's 14 days, and two more for changes of the time zone. In milliseconds. */
const recently = 16 * 86_400_000;

/** What the library or the catalogue knows of a book that was read. */
export interface BookMeta {
  readonly title: string;
  readonly author: string;
  readonly coverUrl: string;
  readonly language: string;
  readonly level: number;
  readonly cefr: string;
  readonly wordCount: number;
  /** From 0 to 1; none for a book that isn't in the library. */
  readonly progress: number | undefined;
}

export interface LearningData {
  /** Completed from `meta`. A book with time but no round has one without an id. */
  readonly rounds: readonly ReadingRound[];
  /** Of the books that were read recently: the others have none in the chart, and may be a thousand. */
  readonly metricDays: readonly ReadingMetricDay[];
  readonly secondsByBook: SecondsByBookDay;
  readonly meta: ReadonlyMap<string, BookMeta>;
  /** The account's other devices could not be asked. */
  readonly stale: boolean;
}

export interface LearningSources {
  readonly store: ReadingLearningStore;
  readonly library: Pick<LibraryController, 'books'>;
  /** None in the edition without a catalogue. */
  readonly catalog: Pick<HttpBookRepository, 'getBook'> | undefined;
}

export async function loadLearningData({ store, library, catalog }: LearningSources): Promise<LearningData> {
  const recorded = await store.listRounds();
  // Taken now: the reading details ask the same store, which then forgets it.
  const stale = store.cloudSyncFailed;
  const secondsByBook = await store.readingSecondsByBookDay();
  const recent = recorded.filter(({ updatedAt }) => updatedAt.getTime() > Date.now() - recently);
  const metricDays = await store.listMetricDays(new Set(recent.map(({ bookKey }) => bookKey)));
  const withRounds = new Set(recorded.map(({ bookKey }) => bookKey));
  const onlyTimed = [...secondsByBook.keys()].filter(
    (key) => !withRounds.has(key) && secondsOf(secondsByBook, key) > 0,
  );
  const meta = await loadMeta([...withRounds, ...onlyTimed], booksByKey(library), catalog);
  const rounds = [...recorded, ...onlyTimed.map((bookKey) => new ReadingRound({ bookKey }))];
  const completed = rounds.map((round) => withMeta(round, meta.get(round.bookKey)));
  return { rounds: completed, metricDays, secondsByBook, meta, stale };
}

/** Over all days. */
export function secondsOf(secondsByBook: SecondsByBookDay, bookKey: string): number {
  return sum(secondsByBook.get(bookKey)?.values() ?? []);
}

async function loadMeta(
  bookKeys: readonly string[],
  entries: ReadonlyMap<string, LibraryBook>,
  catalog: LearningSources['catalog'],
): Promise<ReadonlyMap<string, BookMeta>> {
  const meta = new Map<string, BookMeta>();
  for (const key of bookKeys) {
    const entry = entries.get(key);
    if (entry) meta.set(key, metaOf(entry, entry.progress));
  }
  if (!catalog) return meta;
  const ask = async (key: string) => {
    try {
      meta.set(key, metaOf((await catalog.getBook(key)).book, meta.get(key)?.progress));
    } catch (error) {
      debugLog(`A book is shown without its details: ${describeError(error)}`);
    }
  };
  await Promise.all(bookKeys.filter((key) => isCatalogBook(key) && !meta.get(key)?.coverUrl).map(ask));
  return meta;
}

function metaOf(book: LibraryBook | BookSummary, progress: number | undefined): BookMeta {
  const { originalTitle: title, author, coverUrl, lang: language, level, cefr, wordCount } = book;
  return { title, author, coverUrl, language, level, cefr, wordCount, progress };
}

/** What a round remembers of its book holds; the rest is filled in. */
function withMeta(round: ReadingRound, meta: BookMeta | undefined): ReadingRound {
  const language = round.language || (meta?.language ?? '');
  return round.copyWith({
    title: round.title || (meta?.title ?? ''),
    language: normalizeBookLanguage(language) ?? language,
    level: round.level || (meta?.level ?? 0),
    cefr: round.cefr || (meta?.cefr ?? ''),
    wordCount: round.wordCount || (meta?.wordCount ?? 0),
  });
}
