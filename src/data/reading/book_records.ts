import { debugLog, describeError } from '../../common/debug_log.ts';
import { FormatError } from '../../common/errors.ts';
import { groupBy } from '../../common/group_by.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { decodeJson, objectsOf, textForm } from '../../common/json_values.ts';
import { decodeStoredList, decodeStoredObjects, encodeStoredList } from '../records/stored_list.ts';
import { increaseOf, sumCounts } from './reading_activity.ts';
import { oldestFirst, ReadingMetricDay } from './reading_metric_day.ts';
import type { ReadText } from './reading_ranges.ts';
import {
  countTranslated,
  isValidRange,
  noText,
  rangeLength,
  readStoredText,
  unionReadingRanges,
} from './reading_ranges.ts';
import { newestFirst, ReadingRound } from './reading_round.ts';
import { ReadingRoundWithText } from './reading_round_with_text.ts';

const problem = '阅读记录格式无效';

/** What an owner has read of one book, taken out of the records to be changed; of its sections only those asked for. */
export class BookRecords {
  private _rounds: readonly ReadingRound[];
  /** As they are stored: of a list that grows with every day, one is changed at a time. */
  private _days: readonly JsonObject[];
  /** What each round has read of a section, by the round's id. */
  private readonly _sections: Map<string, ReadonlyMap<string, ReadText>>;

  constructor(rounds: string | undefined, days: string | undefined, sections: ReadonlyMap<string, string | undefined>) {
    this._rounds = decodeRounds(rounds);
    this._days = decodeDayObjects(days);
    this._sections = new Map(Array.from(sections, ([section, text]) => [section, decodeSection(text)]));
  }

  /** The newest comes first: it is the one that reading adds to. */
  get rounds(): readonly ReadingRound[] {
    return this._rounds;
  }

  get days(): readonly ReadingMetricDay[] {
    return this._days.map((day) => ReadingMetricDay.fromJson(day));
  }

  get hasPending(): boolean {
    return this._rounds.some(({ pending }) => pending) || this._days.some((day) => day['pending'] === true);
  }

  /** Puts a round in the place of its earlier form. */
  putRound(round: ReadingRound): void {
    this._rounds = newestFirst([...this._rounds.filter(({ id }) => id !== round.id), round]);
  }

  putDay(day: ReadingMetricDay): void {
    const json = day.toJson();
    const isOther = (known: JsonObject) => ['round_id', 'device_id', 'day'].some((key) => known[key] !== json[key]);
    this._days = [...this._days.filter(isOther), json];
  }

  /**
   * Files under a day what a round has counted between two of its forms. Where the round has been on later days already,
   * by a flight west or a clock set back, these hold it as well: a day's counters stand as at its end.
   */
  putCounts(before: ReadingRound, after: ReadingRound, day: string): void {
    const today = ReadingMetricDay.ofRound(after, day);
    const isOfRound = (known: JsonObject) => known['round_id'] === after.id && known['device_id'] === after.deviceId;
    if (!this._days.some((known) => isOfRound(known) && textForm(known['day']) > day)) return this.putDay(today);
    const days = oldestFirst(this.days.filter(({ roundIdentity }) => roundIdentity === after.identity));
    const later = days.filter((known) => known.day > day);
    const gain = increaseOf(after, before);
    // What the round had counted before its days were kept is in all of them.
    const last = days.findLast((known) => known.day <= day) ?? (after.keepsDays ? undefined : later[0]);
    this.putDay(today.copyWith(sumCounts(last ? [last, gain] : [gain])));
    for (const known of later) this.putDay(known.copyWith({ ...sumCounts([known, gain]), pending: today.pending }));
  }

  /** Adds text to what a round has read of the sections taken out; gives the round with its new counts. */
  cover(round: ReadingRound, added: ReadText): ReadingRound {
    let { readChars, translatedChars } = round;
    const read = groupBy(added.readRanges, ({ block }) => sectionOf(block));
    const translated = groupBy(added.translationRanges, ({ block }) => sectionOf(block));
    for (const [section, rounds] of this._sections) {
      const before = rounds.get(round.id) ?? noText;
      const after = {
        readRanges: unionReadingRanges([...before.readRanges, ...(read.get(section) ?? [])]),
        translationRanges: unionReadingRanges([...before.translationRanges, ...(translated.get(section) ?? [])]),
      };
      readChars += rangeLength(after.readRanges) - rangeLength(before.readRanges);
      translatedChars += countTranslated(after) - countTranslated(before);
      this._sections.set(section, new Map(rounds).set(round.id, after));
    }
    return round.copyWith({ readChars, translatedChars });
  }

  /** The texts that the constructor takes, as they are now. */
  encode(): readonly (string | undefined)[] {
    const rounds = this._rounds.map((round) => round.toJson());
    const sections = Array.from(this._sections.values(), encodeSection);
    return [encodeStoredList(rounds), encodeStoredList(this._days), ...sections];
  }
}

/** The sections that a text is about: a paragraph's CFI names its section before the "!". */
export function sectionsOf({ readRanges: read, translationRanges: translated }: ReadText): ReadonlySet<string> {
  return new Set([...read, ...translated].filter(isValidRange).map(({ block }) => sectionOf(block)));
}

function decodeRounds(text: string | undefined): readonly ReadingRound[] {
  return decodeStoredObjects(text, problem).map((round) => ReadingRound.fromJson(round));
}

/** For showing only: a book's record with a damaged round is never written over. */
export function decodeIntactRounds(text: string): readonly ReadingRound[] {
  const rounds = unlessDamaged(() => objectsOf(decodeStoredList(text, problem)));
  return rounds.flatMap((round) => unlessDamaged(() => [ReadingRound.fromJson(round)]));
}

export function decodeIntactDays(text: string): readonly ReadingMetricDay[] {
  return unlessDamaged(() => decodeDays(text));
}

export function decodeOlderRounds(text: string): readonly ReadingRoundWithText[] {
  return decodeStoredObjects(text, problem).map((round) => ReadingRoundWithText.fromJson(round));
}

export function decodeDays(text: string): readonly ReadingMetricDay[] {
  return decodeDayObjects(text).map((day) => ReadingMetricDay.fromJson(day));
}

export function decodeSection(text: string | undefined): ReadonlyMap<string, ReadText> {
  return new Map(
    decodeStoredObjects(text, problem).map((round) => [textForm(round['round_id']), readStoredText(round)]),
  );
}

/** Days only repeat what the rounds say: what is none among them is passed over. */
function decodeDayObjects(text: string | undefined): readonly JsonObject[] {
  const days = decodeJson(text ?? '[]');
  if (days === undefined) throw new FormatError(problem);
  return objectsOf(days);
}

function unlessDamaged<T>(read: () => readonly T[]): readonly T[] {
  try {
    return read();
  } catch (error) {
    debugLog(`A damaged reading record is passed over: ${describeError(error)}`);
    return [];
  }
}

function encodeSection(rounds: ReadonlyMap<string, ReadText>): string | undefined {
  const list = Array.from(rounds, ([id, { readRanges: read, translationRanges: translated }]) => {
    return { round_id: id, read_ranges: read, translation_ranges: translated };
  });
  return encodeStoredList(list);
}

function sectionOf(block: string): string {
  return block.split('!', 1)[0]!;
}
