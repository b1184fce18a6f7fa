import { StateError } from '../../common/errors.ts';
import { groupBy } from '../../common/group_by.ts';
import type { RecordOwner, RecordStorage } from '../records/record_owner.ts';
import { storeRecords } from '../records/record_owner.ts';
import { BookRecords, decodeDays, decodeRounds, decodeSection, sectionsOf } from './book_records.ts';
import type { ReadingMetricDay } from './reading_metric_day.ts';
import { noText } from './reading_ranges.ts';
import type { ReadingRound } from './reading_round.ts';

export const deviceKey = 'vuna.reading.device.v1';
const refusal = '阅读记录保存失败';

/**
 * One owner's rounds and metric days on the device. Each book has a record for its rounds, one for its days and one for
 * each section that was read: reading on for five seconds stores a few kilobytes, however many years are behind it.
 */
export class ReadingRecords {
  constructor(
    private readonly _storage: RecordStorage,
    private readonly _owner: RecordOwner,
  ) {}

  /** The rounds and days of a book. */
  book(bookKey: string): Promise<BookRecords> {
    return this.edit(bookKey, (book) => book);
  }

  /**
   * Changes a book's records after all earlier changes and stores what differs, together or not at all. The sections of
   * `text` are taken out as well.
   */
  edit<T>(bookKey: string, change: (book: BookRecords) => T, text = noText): Promise<T> {
    return this._run(() => this._edit(bookKey, change, text));
  }

  allRounds(): Promise<readonly ReadingRound[]> {
    return this._run(() => this._find('learning', decodeRounds));
  }

  allDays(): Promise<readonly ReadingMetricDay[]> {
    return this._run(() => this._find('metric', decodeDays));
  }

  /** The rounds of a book, the newest first, each with the text that it has read and translated. */
  roundsWithText(bookKey: string): Promise<readonly ReadingRound[]> {
    return this._run(async () => {
      const { rounds } = await this._edit(bookKey, (book) => book);
      const sections = await this._find('ranges', (text) => [...decodeSection(text)], `${bookKey}.`);
      return rounds.map((round) => {
        const texts = sections.filter(([roundId]) => roundId === round.id).map(([, read]) => read);
        return round.copyWith({
          readRanges: texts.flatMap(({ readRanges }) => readRanges),
          translationRanges: texts.flatMap(({ translationRanges }) => translationRanges),
          storedReadChars: undefined,
          storedTranslatedChars: undefined,
        });
      });
    });
  }

  /** The books of which the service doesn't have everything: few, so that no upload has to look through all. */
  async unsentBooks(): Promise<readonly string[]> {
    return this._run(() => this._find('unsent', (bookKey) => [bookKey]));
  }

  /** Stores a text that belongs to the reading records beside rounds and days. */
  async storeText(key: string, text: string): Promise<void> {
    await this._run(() => storeRecords(this._storage.records, { [key]: text }, refusal));
  }

  private _key(area: 'learning' | 'metric' | 'ranges' | 'unsent'): string {
    return `vuna.reading.${area}.v1.${this._owner.id}`;
  }

  private _run<T>(step: () => Promise<T>): Promise<T> {
    return this._owner.run('reading', async () => {
      await this._divideOldLists();
      return step();
    });
  }

  private async _edit<T>(bookKey: string, change: (book: BookRecords) => T, text = noText): Promise<T> {
    const sections = [...sectionsOf(text)];
    const keys = [
      `${this._key('learning')}.${bookKey}`,
      `${this._key('metric')}.${bookKey}`,
      ...sections.map((section) => `${this._key('ranges')}.${bookKey}.${section}`),
    ];
    const [rounds, days, ...read] = await this._storage.records.getAll(keys);
    const before = [rounds, days, ...read];
    const book = new BookRecords(rounds, days, new Map(sections.map((section, index) => [section, read[index]])));
    const result = change(book);
    const after = book.encode();
    const changes = keys.flatMap((key, index) => (after[index] === before[index] ? [] : [[key, after[index]]]));
    if (changes.length > 0) {
      changes.push([`${this._key('unsent')}.${bookKey}`, book.hasPending ? bookKey : undefined]);
      await storeRecords(this._storage.records, Object.fromEntries(changes), refusal);
    }
    return result;
  }

  private async _find<T>(
    area: Parameters<ReadingRecords['_key']>[0],
    decode: (text: string) => readonly T[],
    prefix = '',
  ): Promise<readonly T[]> {
    const found: T[] = [];
    const records = this._storage.records.find(`${this._key(area)}.${prefix}`);
    for await (const [, text] of records) found.push(...decode(text));
    return found;
  }

  /** Takes over the older form, in which all rounds of an owner were one text with their ranges, all days another. */
  private async _divideOldLists(): Promise<void> {
    const { preferences } = this._storage;
    const keys = [this._key('learning'), this._key('metric')] as const;
    const [rounds, days] = keys.map((key) => preferences.getString(key));
    if (rounds === undefined && days === undefined) return;
    const oldRounds = decodeRounds(rounds);
    const oldDays = groupBy(decodeDays(days || undefined), ({ bookKey }) => bookKey);
    // What is there already came from the same lists and may have changed since.
    for (const round of oldRounds) {
      const take = (book: BookRecords) => {
        const isKnown = book.rounds.some(({ id }) => id === round.id);
        if (!isKnown) book.putRound(book.cover(round.copyWith(nothingRead), round));
      };
      await this._edit(round.bookKey, take, round);
    }
    for (const [bookKey, ofBook] of oldDays) {
      await this._edit(bookKey, (book) => {
        const known = new Set(book.days.map(({ identity }) => identity));
        for (const day of ofBook) if (!known.has(day.identity)) book.putDay(day);
      });
    }
    await preferences.setAll({ [keys[0]]: undefined, [keys[1]]: undefined });
  }
}

const nothingRead = { readRanges: [], translationRanges: [], storedReadChars: 0, storedTranslatedChars: 0 };

/** The device's name in all that it sends, made when it is first needed. */
export async function deviceId({ preferences }: RecordStorage): Promise<string> {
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
