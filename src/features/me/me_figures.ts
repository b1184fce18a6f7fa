import type { AppScope } from '../../app/app_scope.ts';
import { StateError } from '../../common/errors.ts';
import { sum } from '../../common/sum.ts';
import { LocalBookmarkStore } from '../../data/notes/local_bookmark_store.ts';
import { buildReadingActivity, sumCounts } from '../../data/reading/reading_activity.ts';
import type { ReadingLearningStore } from '../../data/reading/reading_learning_store.ts';
import type { ReadingCounts } from '../../data/reading/reading_metric_day.ts';
import type { ReadingRound } from '../../data/reading/reading_round.ts';

/** A list of this length may have been cut short by the service. */
const longestBookmarkList = 2000;

export interface TranslationStatsSummary {
  readonly total: ReadingCounts;
  readonly month: ReadingCounts;
}

export async function loadTranslationStats(
  store: ReadingLearningStore,
  now = new Date(),
): Promise<TranslationStatsSummary> {
  const rounds = await store.listRounds();
  const [monthStart, monthEnd] = [0, 1].map((ahead) => new Date(now.getFullYear(), now.getMonth() + ahead));
  // Only these have days in this month, and the days of ten years take a phone too long to read. Whoever has flown west
  // may have read on its first day before it came here.
  const earliest = new Date(now.getFullYear(), now.getMonth(), -1);
  const recent = rounds.filter(({ updatedAt }) => updatedAt >= earliest);
  const days = await store.listMetricDays(new Set(recent.map(({ bookKey }) => bookKey)));
  const withDays = new Set(days.map(({ roundIdentity }) => roundIdentity));
  const isInMonth = ({ updatedAt }: ReadingRound) => updatedAt >= monthStart! && updatedAt < monthEnd!;
  const withoutDays = recent.filter((round) => !withDays.has(round.identity) && isInMonth(round));
  const activity = buildReadingActivity(new Map(), recent, days, { now, days: now.getDate() });
  return { total: sumCounts(rounds), month: sumCounts([...activity, ...withoutDays]) };
}

/** Notes and excerpts together. */
export async function countNotes(scope: AppScope): Promise<number> {
  const [excerpts, { sentences }, notes] = await Promise.all([
    scope.excerpts.countByBook(importedIds(scope)),
    scope.vocabRepository.stats(),
    scope.notes.countByBook({ includeCloud: scope.edition !== 'reader' }),
  ]);
  return sum(excerpts.values()) + sentences + sum(notes.values());
}

export async function countBookmarks(scope: AppScope): Promise<number> {
  const onDevice = sum((await deviceBookmarkCounts(scope)).values());
  if (scope.edition === 'reader') return onDevice;
  const { total, list } = await scope.catalogRepository.bookmarks();
  if (typeof total === 'number') return onDevice + Math.trunc(total);
  const listed = Array.isArray(list) ? list.length : 0;
  if (listed >= longestBookmarkList) throw new StateError('bookmark total missing');
  return onDevice + listed;
}

export async function deviceBookmarkCounts(scope: AppScope): Promise<ReadonlyMap<string, number>> {
  const lists = await new LocalBookmarkStore(scope, scope.session).listByPrefix(importedIds(scope));
  return new Map(Array.from(lists, ([bookKey, { length }]) => [bookKey, length]));
}

export function importedIds({ library }: AppScope): readonly string[] {
  return library.books.filter(({ imported }) => imported).map(({ id }) => id);
}
