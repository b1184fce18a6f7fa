import { normalizeBookLanguage } from '../../../common/book_language.ts';
import type { LibraryBook } from '../../../data/library/library_book.ts';
import { type DailyActivityPoint, recentActivityPoints } from '../../../data/reading/reading_activity.ts';
import type { VocabEntry } from '../../../data/vocab/vocab_entry.ts';
import type { WordTranslationActivitySnapshot } from '../../../data/vocab/word_translation_activity.ts';

const chartDays = 14;

export type VocabSort = 'latest' | 'frequency';

/** An entry with all that it is filtered and ordered by, looked up once: there may be tens of thousands. */
export interface VocabWord {
  readonly entry: VocabEntry;
  readonly language: string;
  /** None when the lookups could not be read. */
  readonly count: number | undefined;
  /** In milliseconds; 0 when none was recorded. */
  readonly lastLookup: number;
  readonly bookTitle: string | undefined;
}

export interface VocabData {
  /** In the repository's order. */
  readonly words: readonly VocabWord[];
  /** Only the newest words; the others are being read. */
  readonly partial: boolean;
  /** Additions that wait for the service. */
  readonly pending: number;
  readonly activity: WordTranslationActivitySnapshot | undefined;
}

export interface VocabList {
  readonly words: readonly VocabWord[];
  readonly languages: ReadonlySet<string>;
  /** None where there is nothing to draw, or the lookups could not be read. */
  readonly points: readonly DailyActivityPoint[] | undefined;
}

export function vocabWord(
  entry: VocabEntry,
  activity: WordTranslationActivitySnapshot | undefined,
  books: ReadonlyMap<string, LibraryBook>,
): VocabWord {
  const { sourceLang, bookId } = entry;
  return {
    entry,
    language: normalizeBookLanguage(sourceLang) ?? sourceLang,
    count: activity?.count(entry),
    lastLookup: activity?.lastTranslatedAt(entry)?.getTime() ?? 0,
    bookTitle: books.get(bookId ?? '')?.title,
  };
}

export function vocabList(
  { words, activity }: VocabData,
  language: string | undefined,
  sort: VocabSort,
  now = new Date(),
): VocabList {
  const weightOf = ({ count }: VocabWord) => (sort === 'frequency' ? (count ?? 0) : 0);
  const shown = words
    .filter((word) => (language ?? word.language) === word.language)
    .sort((a, b) => weightOf(b) - weightOf(a) || b.lastLookup - a.lastLookup);
  const lookedUp = activity?.languages ?? new Set<string>();
  const hasLookups = language === undefined ? activity?.hasRecords : lookedUp.has(language);
  const dates = recentActivityPoints(new Map(), chartDays, now).map(({ date }) => date);
  return {
    words: shown,
    languages: new Set([...words.map((word) => word.language), ...lookedUp]),
    points:
      activity && (hasLookups || shown.length > 0)
        ? dates.map((date) => ({ date, value: activity.countOnDay(date, language) }))
        : undefined,
  };
}
