import { groupBy } from '../../../common/group_by.ts';
import { sum } from '../../../common/sum.ts';
import type { ReadingActivityDay, ReadingActivityTotals } from '../../../data/reading/reading_activity.ts';
import { buildReadingActivity, sumCounts } from '../../../data/reading/reading_activity.ts';
import { ReadingCompletionSummary } from '../../../data/reading/reading_detail_data.ts';
import type { ReadingRound } from '../../../data/reading/reading_round.ts';
import { type BookMeta, type LearningData, secondsOf } from './learning_data.ts';

/** None lets everything pass. */
export interface OverviewFilters {
  readonly language?: string | undefined;
  readonly level?: number | undefined;
}

/** One book with those of its rounds that pass the filters. */
export interface ReadBook {
  readonly bookKey: string;
  /** The round that was last read in. */
  readonly latest: ReadingRound;
  readonly meta: BookMeta | undefined;
  readonly seconds: number;
  readonly completions: ReadingCompletionSummary;
}

export interface LearningOverview {
  /** Something was read, whatever the filters let pass. */
  readonly hasReading: boolean;
  readonly languages: ReadonlySet<string>;
  /** The one last read first. */
  readonly books: readonly ReadBook[];
  readonly days: readonly ReadingActivityDay[];
  readonly totals: ReadingActivityTotals;
}

export function learningOverview(
  data: LearningData,
  { language, level }: OverviewFilters,
  now = new Date(),
): LearningOverview {
  const { rounds, metricDays, secondsByBook, meta } = data;
  const isActive = (round: ReadingRound) => hasCounted(round) || secondsOf(secondsByBook, round.bookKey) >= 1;
  const activeBooks = new Set(rounds.filter(isActive).map(({ bookKey }) => bookKey));
  const passing = rounds.filter(
    (round) =>
      activeBooks.has(round.bookKey) &&
      (language ?? round.language) === round.language &&
      (level ?? round.level) === round.level,
  );
  const shown = passing.some(isActive) ? passing : [];
  const books = Array.from(
    groupBy(shown, ({ bookKey }) => bookKey),
    ([bookKey, ofBook]) => ({
      bookKey,
      latest: ofBook.reduce((a, b) => (b.updatedAt > a.updatedAt ? b : a)),
      meta: meta.get(bookKey),
      seconds: secondsOf(secondsByBook, bookKey),
      completions: new ReadingCompletionSummary(ofBook),
      lastActive: Math.max(...ofBook.flatMap(({ updatedAt, startedAt }) => [updatedAt.getTime(), startedAt.getTime()])),
    }),
  );
  return {
    hasReading: activeBooks.size > 0,
    languages: new Set(rounds.map((round) => round.language)),
    books: books.sort((a, b) => b.lastActive - a.lastActive),
    days: buildReadingActivity(secondsByBook, shown, metricDays, { now }),
    totals: {
      books: books.length,
      rounds: shown.filter(({ id }) => id !== '').length,
      seconds: sum(books.map(({ seconds }) => seconds)),
      ...sumCounts(shown),
    },
  };
}

function hasCounted({
  readChars,
  activeSeconds,
  wordLookups,
  sentenceLookups,
  paragraphLookups,
}: ReadingRound): boolean {
  return readChars > 0 || activeSeconds > 0 || wordLookups + sentenceLookups + paragraphLookups > 0;
}
