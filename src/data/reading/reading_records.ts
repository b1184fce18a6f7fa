import { groupBy } from '../../common/group_by.ts';
import { recordOf } from '../../common/record_of.ts';
import type { RecordChanges } from '../../platform/storage/records.ts';
import { markKept } from '../records/guest_data.ts';
import { readRecord, takeOver } from '../records/older_form.ts';
import type { RecordOwner, RecordStorage } from '../records/record_owner.ts';
import { storePreferences, storeRecords } from '../records/record_owner.ts';
import {
  BookRecords,
  decodeDays,
  decodeIntactDays,
  decodeIntactRounds,
  decodeOlderRounds,
  decodeSection,
  sectionsOf,
} from './book_records.ts';
import type { ReadingMetricDay } from './reading_metric_day.ts';
import type { ReadText } from './reading_ranges.ts';
import { joinTexts, noText } from './reading_ranges.ts';
import { ReadingRound } from './reading_round.ts';
import { ReadingRoundWithText } from './reading_round_with_text.ts';

export const deviceKey = 'vuna.reading.device.v1';
const refusal = '阅读记录保存失败';

type TimeText = 'time.ack' | 'time.cloud';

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
    return this._run(async () => {
      const { result, changes } = await this._change(bookKey, change, text);
      if (Object.keys(changes).length > 0) {
        await this._markKept();
        await storeRecords(this._storage.records, changes, refusal);
      }
      return result;
    });
  }

  allRounds(): Promise<readonly ReadingRound[]> {
    return this._run(() => this._find('learning', decodeIntactRounds));
  }

  allDays(): Promise<readonly ReadingMetricDay[]> {
    return this._run(() => this._find('metric', decodeIntactDays));
  }

  daysOf(bookKeys: readonly string[]): Promise<readonly ReadingMetricDay[]> {
    return this._run(async () => {
      const texts = await this._storage.records.getAll(bookKeys.map((bookKey) => `${this._key('metric')}.${bookKey}`));
      return texts.flatMap((text) => (text === undefined ? [] : decodeIntactDays(text)));
    });
  }

  /** The rounds of a book, the newest first, each with the text that it has read and translated. */
  roundsWithText(bookKey: string): Promise<readonly ReadingRoundWithText[]> {
    return this._run(async () => {
      const { result: rounds } = await this._change(bookKey, (book) => book.rounds);
      const sections = await this._find('ranges', (text) => [...decodeSection(text)], `${bookKey}.`);
      return rounds.map((round) => {
        const texts = sections.filter(([roundId]) => roundId === round.id).map(([, read]) => read);
        return new ReadingRoundWithText(round, joinTexts(texts));
      });
    });
  }

  /** The books of which the service doesn't have everything: few, so that no upload has to look through all. */
  unsentBooks(): Promise<readonly string[]> {
    return this._run(() => this._find('unsent', (bookKey) => [bookKey]));
  }

  /** What the service knows of the reading time: the days that it accepted, or those that it gave. */
  readTime(name: TimeText): Promise<string | undefined> {
    return this._run(() => readRecord(this._storage, this._key(name), refusal));
  }

  async storeTime(name: TimeText, text: string): Promise<void> {
    await this._run(() => storeRecords(this._storage.records, { [this._key(name)]: text }, refusal));
  }

  private _key(area: 'learning' | 'metric' | 'ranges' | 'unsent' | TimeText): string {
    return `vuna.reading.${area}.v1.${this._owner.id}`;
  }

  private _run<T>(step: () => Promise<T>): Promise<T> {
    return this._owner.run('reading', async () => {
      await this._takeOverLists();
      return step();
    });
  }

  /** All rounds were one list once, with their text, and all days another. */
  private async _takeOverLists(): Promise<void> {
    await this._takeOver('learning', decodeOlderRounds, (book, rounds) => {
      const known = new Set(book.rounds.map(({ id }) => id));
      for (const round of rounds) {
        const unread = new ReadingRound({ ...round, readChars: 0, translatedChars: 0 });
        if (!known.has(round.id)) book.putRound(book.cover(unread, round));
      }
    });
    await this._takeOver('metric', decodeDays, (book, days) => {
      const known = new Set(book.days.map(({ identity }) => identity));
      for (const day of days) if (!known.has(day.identity)) book.putDay(day);
    });
  }

  private async _takeOver<T extends { readonly bookKey: string } & Partial<ReadText>>(
    area: 'learning' | 'metric',
    decode: (text: string) => readonly T[],
    put: (book: BookRecords, items: readonly T[]) => void,
  ): Promise<void> {
    await takeOver(this._storage, this._key(area), refusal, async (text) => {
      const all: RecordChanges[] = [];
      for (const [bookKey, items] of groupBy(decode(text), (item) => item.bookKey)) {
        const { changes } = await this._change(bookKey, (book) => put(book, items), joinTexts(items));
        all.push(changes);
      }
      if (all.length > 0) await this._markKept();
      return Object.assign({}, ...all) as RecordChanges;
    });
  }

  /** Gives what a change of a book's records has to store. */
  private async _change<T>(
    bookKey: string,
    change: (book: BookRecords) => T,
    text = noText,
  ): Promise<{ readonly result: T; readonly changes: RecordChanges }> {
    const sections = [...sectionsOf(text)];
    const keys = [
      `${this._key('learning')}.${bookKey}`,
      `${this._key('metric')}.${bookKey}`,
      ...sections.map((section) => `${this._key('ranges')}.${bookKey}.${section}`),
    ];
    const before = await this._storage.records.getAll(keys);
    const [rounds, days, ...read] = before;
    const book = new BookRecords(rounds, days, new Map(sections.map((section, index) => [section, read[index]])));
    const wasPending = book.hasPending;
    const result = change(book);
    const after = book.encode();
    const changed = keys.filter((_, index) => after[index] !== before[index]);
    const changes = recordOf(changed, (key) => after[keys.indexOf(key)]);
    const isPending = book.hasPending;
    if (isPending !== wasPending) changes[`${this._key('unsent')}.${bookKey}`] = isPending ? bookKey : undefined;
    return { result, changes };
  }

  private _markKept(): Promise<void> {
    return markKept(this._storage.preferences, this._owner.id, 'rounds', refusal);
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
}

/** The device's name in all that it sends, made when it is first needed. */
export async function deviceId({ preferences }: RecordStorage): Promise<string> {
  const known = preferences.getString(deviceKey);
  if (known !== undefined) return known;
  const id = crypto.randomUUID();
  // Under a name that the next start doesn't know, this device's time would count as another's.
  await storePreferences(preferences, { [deviceKey]: id }, refusal);
  return id;
}
