import { formatDate, dayKey } from '../../common/format/format_date.ts';
import { sum } from '../../common/sum.ts';
import type { ReadingActivityDay, ReadingActivityTotals } from './reading_activity.ts';
import { activityOn, increaseOf, parseDayKey, readingAutonomy, sumCounts } from './reading_activity.ts';
import type { ReadingLearningStore } from './reading_learning_store.ts';
import type { ReadingCounts, ReadingMetricDay } from './reading_metric_day.ts';
import { oldestFirst } from './reading_metric_day.ts';
import { newestFirst, ReadingRound } from './reading_round.ts';
import type { SecondsByDay } from './reading_time.ts';

/** What a round has added on each of its recorded days. */
type GainsByDay = ReadonlyMap<string, ReadingCounts>;

/** What the reading details of one book show: its rounds, their days, and the seconds for which it was open. */
export class ReadingDetailData {
  constructor(
    readonly bookKey: string,
    readonly rounds: readonly ReadingRound[],
    readonly metricDays: readonly ReadingMetricDay[],
    readonly secondsByDay: SecondsByDay,
    /** The account's other devices could not be asked. */
    readonly stale: boolean,
  ) {}

  static async load(store: ReadingLearningStore, bookKey: string): Promise<ReadingDetailData> {
    const rounds = await store.listRounds({ bookKey });
    const metricDays = await store.listMetricDays(new Set([bookKey]));
    const seconds = (await store.readingSecondsByBookDay()).get(bookKey) ?? new Map<string, number>();
    return new ReadingDetailData(bookKey, rounds, metricDays, seconds, store.cloudSyncFailed);
  }

  get chronologicalRounds(): readonly ReadingRound[] {
    return newestFirst(this.rounds.filter(({ id }) => id !== '')).reverse();
  }

  get totalSeconds(): number {
    return sum(this.secondsByDay.values());
  }

  get readingDays(): number {
    return [...this.secondsByDay.values()].filter((seconds) => seconds >= 1).length;
  }

  get bestDaySeconds(): number {
    return Math.max(0, ...this.secondsByDay.values());
  }

  get totals(): ReadingActivityTotals {
    const seconds = this.totalSeconds;
    const books = this.rounds.length > 0 || seconds > 0 ? 1 : 0;
    return { books, rounds: this.chronologicalRounds.length, seconds, ...sumCounts(this.rounds) };
  }

  /** One entry a day, or one a round where there are several to compare. */
  activity(perRound: boolean, english: boolean): readonly ReadingActivityDay[] {
    const rounds = this.chronologicalRounds;
    if (perRound && rounds.length >= 2) return rounds.map((round, index) => this._roundActivity(round, index, english));
    const identities = new Set(this.rounds.map(({ identity }) => identity));
    const metricDays = this.metricDays.filter(({ roundIdentity }) => identities.has(roundIdentity));
    const timedDays = [...this.secondsByDay].filter(([, seconds]) => seconds > 0);
    const days = new Set([...timedDays.map(([day]) => day), ...metricDays.map(({ day }) => day)]);
    const today = dayKey(new Date());
    const dates = [...days]
      .filter((day) => day <= today)
      .sort()
      .flatMap((day) => parseDayKey(day) ?? []);
    // Time may have been counted without a round.
    const counted = this.rounds.length > 0 ? this.rounds : [new ReadingRound({ bookKey: this.bookKey })];
    return activityOn(dates, new Map([[this.bookKey, this.secondsByDay]]), counted, metricDays).filter(
      ({ seconds, readChars, activeSeconds }) => seconds > 0 || readChars > 0 || activeSeconds >= 1,
    );
  }

  /** The part of the book's time that belongs to one round. A day on which several were read is shared out. */
  dailySecondsForRound(roundId: string): SecondsByDay {
    const rounds = this.chronologicalRounds;
    const wanted = rounds.find(({ id }) => id === roundId);
    if (!wanted) return new Map();
    if (rounds.length === 1) return this.secondsByDay;
    const gains = new Map(rounds.map((round) => [round, this._gainsByDay(round)]));
    const own = new Map<string, number>();
    for (const [day, seconds] of this.secondsByDay) {
      if (seconds <= 0 || !parseDayKey(day)) continue;
      const share = shareOf(wanted, weightsOn(day, gains), seconds);
      if (share >= 1) own.set(day, share);
    }
    return own;
  }

  /** The same data narrowed to one round; unchanged for an id that is none. */
  filterByRound(roundId: string | undefined): ReadingDetailData {
    const rounds = roundId ? this.rounds.filter(({ id }) => id === roundId) : [];
    if (!roundId || rounds.length === 0) return this;
    const metricDays = this.metricDays.filter((day) => day.roundId === roundId);
    return new ReadingDetailData(this.bookKey, rounds, metricDays, this.dailySecondsForRound(roundId), this.stale);
  }

  private _gainsByDay({ id }: ReadingRound): GainsByDay {
    const days = oldestFirst(this.metricDays.filter(({ roundId }) => roundId === id));
    return new Map(days.map((day, index) => [day.day, increaseOf(day, days[index - 1])]));
  }

  private _roundActivity(round: ReadingRound, index: number, english: boolean): ReadingActivityDay {
    const end = round.finishedAt ?? round.updatedAt;
    const date = new Date(end.getFullYear(), end.getMonth(), end.getDate());
    const dateLabel = readingRoundDateLabel(end, english);
    return {
      date,
      seconds: sum(this.dailySecondsForRound(round.id).values()),
      ...sumCounts([round]),
      autonomy: readingAutonomy(round.readChars, round.translatedChars, round.wordLookups),
      label: `${date.getMonth() + 1}/${date.getDate()}`,
      detailTitle: english
        ? `Round ${index + 1} (${dateLabel}) · Details`
        : `第 ${index + 1} 轮（${dateLabel}）· 数据详情`,
      elementKey: `reading-chart-round-${round.id}`,
    };
  }
}

/** How often a book was finished, and when last. */
export class ReadingCompletionSummary {
  readonly count: number;
  readonly latest: Date | undefined;

  constructor(rounds: readonly ReadingRound[]) {
    const times = rounds.flatMap(({ id, finishedAt }) => (id !== '' && finishedAt ? [finishedAt.getTime()] : []));
    this.count = times.length;
    this.latest = times.length > 0 ? new Date(Math.max(...times)) : undefined;
  }
}

export function readingRoundDateLabel(time: Date, english: boolean): string {
  return english ? formatDate(time) : `${time.getFullYear()}年${time.getMonth() + 1}月${time.getDate()}日`;
}

/** The rounds that were read on a day, the oldest first, each with how much was done in it. */
function weightsOn(day: string, gains: ReadonlyMap<ReadingRound, GainsByDay>): ReadonlyMap<ReadingRound, number> {
  const recorded = [...gains].filter(([, days]) => days.has(day));
  if (recorded.length > 0) return new Map(recorded.map(([round, days]) => [round, weightOf(days.get(day)!)]));
  // Without a record of the day, only the rounds' spans and totals are left to go by.
  const rounds = [...gains.keys()];
  const open = rounds.filter((round, index) => {
    const end = round.finishedAt ?? rounds[index + 1]?.startedAt ?? round.updatedAt;
    return dayKey(round.startedAt) <= day && day <= dayKey(end);
  });
  return new Map((open.length > 0 ? open : rounds.slice(-1)).map((round) => [round, weightOf(round)]));
}

function shareOf(wanted: ReadingRound, weights: ReadonlyMap<ReadingRound, number>, seconds: number): number {
  const total = sum(weights.values());
  // Nothing tells them apart: the first one has it all.
  if (total === 0) return [...weights.keys()][0] === wanted ? seconds : 0;
  return Math.round((seconds * (weights.get(wanted) ?? 0)) / total);
}

function weightOf({ activeSeconds, readChars, wordLookups, sentenceLookups, paragraphLookups }: ReadingCounts): number {
  const lookups = wordLookups + sentenceLookups + paragraphLookups;
  return [activeSeconds, readChars, lookups].find((weight) => weight >= 1) ?? 0;
}
