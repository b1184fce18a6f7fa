import { groupBy } from '../../common/group_by.ts';
import { StateError } from '../../common/errors.ts';
import type { DeviceStorage } from '../../platform/device_storage.ts';
import type { RecordChanges } from '../../platform/records.ts';
import type { JsonObject } from '../json_values.ts';
import { objectsOf } from '../json_values.ts';
import type { RecordOwner } from '../records/record_owner.ts';
import { storeRecords } from '../records/record_owner.ts';
import { decodeStoredObjects } from '../records/stored_list.ts';
import { ReadingMetricDay } from './reading_metric_day.ts';
import type { ReadText } from './reading_ranges.ts';
import { countTranslated, isValidRange, rangeLength, readRanges, unionReadingRanges } from './reading_ranges.ts';
import { newestFirst, ReadingRound } from './reading_round.ts';

const refusal = '阅读记录保存失败';
export const deviceKey = 'vuna.reading.device.v1';

export type ReadingStorage = Pick<DeviceStorage, 'preferences' | 'records'>;

interface ReadingChanges {
  readonly rounds?: readonly ReadingRound[];
  readonly days?: readonly ReadingMetricDay[];
  /** Changed sections, as `cover` gives them. */
  readonly sections?: RecordChanges;
}

/**
 * One owner's rounds and metric days on the device. The rounds of a book are one record, the days of a round another,
 * and what a round has read of a section one more: reading on for five seconds stores a few kilobytes, however many
 * years are behind it.
 */
export class ReadingRecords {
  private readonly _roundsKey: string;
  private readonly _daysKey: string;
  private readonly _sectionsKey: string;
  private readonly _unsentKey: string;

  private constructor(
    private readonly _storage: ReadingStorage,
    owner: string,
  ) {
    this._roundsKey = `vuna.reading.learning.v1.${owner}`;
    this._daysKey = `vuna.reading.metric.v1.${owner}`;
    this._sectionsKey = `vuna.reading.ranges.v1.${owner}`;
    this._unsentKey = `vuna.reading.unsent.v1.${owner}`;
  }

  /** For one step of a queue only; see `inReadingRecords`. */
  static async open(storage: ReadingStorage, owner: string): Promise<ReadingRecords> {
    const records = new ReadingRecords(storage, owner);
    await records._divideOldLists();
    return records;
  }

  /** The rounds of a book, the newest first, with counts in place of their ranges. */
  async roundsOf(bookKey: string): Promise<readonly ReadingRound[]> {
    return newestFirst(decodeRounds(await this._storage.records.get(`${this._roundsKey}.${bookKey}`)));
  }

  async round(bookKey: string, id: string): Promise<ReadingRound | undefined> {
    return (await this.roundsOf(bookKey)).find((round) => round.id === id);
  }

  async allRounds(): Promise<readonly ReadingRound[]> {
    const rounds: ReadingRound[] = [];
    for await (const [, text] of this._storage.records.find(`${this._roundsKey}.`)) rounds.push(...decodeRounds(text));
    return rounds;
  }

  /** The round with the text that it has read and translated. */
  async withRanges(round: ReadingRound): Promise<ReadingRound> {
    const sections: ReadText[] = [];
    for await (const [, text] of this._storage.records.find(`${this._sectionsKey}.${round.id}.`)) {
      sections.push(decodeSection(text));
    }
    return round.copyWith({
      readRanges: sections.flatMap((section) => section.readRanges),
      translationRanges: sections.flatMap((section) => section.translationRanges),
      storedReadChars: undefined,
      storedTranslatedChars: undefined,
    });
  }

  async daysOf(roundId: string): Promise<readonly ReadingMetricDay[]> {
    return decodeDays(await this._storage.records.get(`${this._daysKey}.${roundId}`));
  }

  async allDays(): Promise<readonly ReadingMetricDay[]> {
    const days: ReadingMetricDay[] = [];
    for await (const [, text] of this._storage.records.find(`${this._daysKey}.`)) days.push(...decodeDays(text));
    return days;
  }

  /** Adds text to a round's; gives the round with its new counts, and the sections to be stored with it. */
  async cover(round: ReadingRound, added: ReadText): Promise<{ round: ReadingRound; sections: RecordChanges }> {
    let { readChars, translatedChars } = round;
    const sections: Record<string, string> = {};
    for (const [section, text] of bySection(added)) {
      const key = `${this._sectionsKey}.${round.id}.${section}`;
      const before = decodeSection(await this._storage.records.get(key));
      const after = {
        readRanges: unionReadingRanges([...before.readRanges, ...text.readRanges]),
        translationRanges: unionReadingRanges([...before.translationRanges, ...text.translationRanges]),
      };
      readChars += rangeLength(after.readRanges) - rangeLength(before.readRanges);
      translatedChars += countTranslated(after) - countTranslated(before);
      sections[key] = encodeSection(after);
    }
    return { round: round.copyWith({ storedReadChars: readChars, storedTranslatedChars: translatedChars }), sections };
  }

  /** Puts rounds and days in the place of their earlier forms, all of them or none. */
  async save({ rounds = [], days = [], sections = {} }: ReadingChanges): Promise<void> {
    const changes: Record<string, string | undefined> = { ...sections };
    for (const [bookKey, changed] of groupBy(rounds, (round) => round.bookKey)) {
      const others = (await this.roundsOf(bookKey)).filter(({ id }) => !changed.some((round) => round.id === id));
      changes[`${this._roundsKey}.${bookKey}`] = encodeList([...others, ...changed]);
    }
    for (const [roundId, changed] of groupBy(days, (day) => day.roundId)) {
      const others = (await this.daysOf(roundId)).filter((day) => !changed.some((other) => other.sameIdentity(day)));
      changes[`${this._daysKey}.${roundId}`] = encodeList([...others, ...changed]);
    }
    for (const { id, bookKey, pending } of rounds) if (pending) changes[`${this._unsentKey}.${id}`] = bookKey;
    for (const { roundId, bookKey, pending } of days) if (pending) changes[`${this._unsentKey}.${roundId}`] = bookKey;
    await storeRecords(this._storage.records, changes, refusal);
  }

  /** The rounds of which something may be pending, with the keys of their books: few, so that no upload reads them all. */
  async unsent(): Promise<ReadonlyMap<string, string>> {
    const books = new Map<string, string>();
    for await (const [key, bookKey] of this._storage.records.find(`${this._unsentKey}.`)) {
      books.set(key.slice(this._unsentKey.length + 1), bookKey);
    }
    return books;
  }

  /** Takes the rounds off the unsent ones of which nothing is pending any more. */
  async forgetSent(roundIds: readonly string[]): Promise<void> {
    const changes: Record<string, undefined> = {};
    for (const id of roundIds) {
      const round = await this.round((await this._storage.records.get(`${this._unsentKey}.${id}`)) ?? '', id);
      const days = await this.daysOf(id);
      if (![round, ...days].some((record) => record?.pending)) changes[`${this._unsentKey}.${id}`] = undefined;
    }
    if (Object.keys(changes).length > 0) await storeRecords(this._storage.records, changes, refusal);
  }

  /** Takes over the older form, in which all rounds of an owner were one text with their ranges, and all days another. */
  private async _divideOldLists(): Promise<void> {
    const { preferences } = this._storage;
    const [rounds, days] = [preferences.getString(this._roundsKey), preferences.getString(this._daysKey)];
    if (rounds === undefined && days === undefined) return;
    // What is there already came from the same lists and may have changed since.
    const known = new Set([...(await this.allRounds()).map(({ id }) => id), ...(await this.allDays()).map(({ identity }) => identity)]);
    const whole = decodeRounds(rounds).filter(({ id }) => !known.has(id));
    const sections: Record<string, string | undefined> = {};
    for (const round of whole) Object.assign(sections, (await this.cover(round, round)).sections);
    await this.save({
      rounds: whole.map((round) => round.withoutRanges()),
      days: decodeDays(days).filter(({ identity }) => !known.has(identity)),
      sections,
    });
    await preferences.setAll({ [this._roundsKey]: undefined, [this._daysKey]: undefined });
  }
}

/** Reads or changes an owner's records after all earlier steps; no step may wait for the network or for another one. */
export function inReadingRecords<T>(
  storage: ReadingStorage,
  owner: RecordOwner,
  step: (records: ReadingRecords) => Promise<T>,
): Promise<T> {
  return owner.run('reading', async () => step(await ReadingRecords.open(storage, owner.id)));
}

/** Stores what belongs to the reading records beside rounds and days. */
export function storeReading({ records }: ReadingStorage, owner: RecordOwner, changes: RecordChanges): Promise<void> {
  return owner.run('reading', () => storeRecords(records, changes, refusal));
}

/** The device's name in all that it sends, made when it is first needed. */
export async function deviceId({ preferences }: ReadingStorage): Promise<string> {
  const known = preferences.getString(deviceKey);
  if (known !== undefined) return known;
  const id = crypto.randomUUID();
  try {
    await preferences.set(deviceKey, id);
  } catch (error) {
    // Under a name that the next start doesn't know, this device's time would count as another's.
    await preferences.remove(deviceKey).catch(() => {});
    throw new StateError(refusal, { cause: error });
  }
  return id;
}

/** A paragraph's CFI names its section before the "!". */
function sectionOf(block: string): string {
  return block.split('!', 1)[0]!;
}

function bySection({ readRanges: allRead, translationRanges: allTranslated }: ReadText): ReadonlyMap<string, ReadText> {
  const read = groupBy(allRead.filter(isValidRange), ({ block }) => sectionOf(block));
  const translated = groupBy(allTranslated.filter(isValidRange), ({ block }) => sectionOf(block));
  return new Map(
    [...read.keys(), ...translated.keys()].map((section) => [
      section,
      { readRanges: read.get(section) ?? [], translationRanges: translated.get(section) ?? [] },
    ]),
  );
}

function encodeList(items: readonly (ReadingRound | ReadingMetricDay)[]): string {
  return JSON.stringify(items.map((item) => item.toJson()));
}

function encodeSection({ readRanges: read, translationRanges: translated }: ReadText): string {
  return JSON.stringify({ read_ranges: read, translation_ranges: translated });
}

function decodeSection(text: string | undefined): ReadText {
  const { read_ranges: read, translation_ranges: translated } = text === undefined ? {} : (JSON.parse(text) as JsonObject);
  return { readRanges: readRanges(read), translationRanges: readRanges(translated) };
}

function decodeRounds(text: string | undefined): readonly ReadingRound[] {
  return decodeStoredObjects(text, '阅读记录格式无效').map((round) => ReadingRound.fromJson(round));
}

function decodeDays(text: string | undefined): readonly ReadingMetricDay[] {
  return text ? objectsOf(JSON.parse(text)).map((day) => ReadingMetricDay.fromJson(day)) : [];
}
