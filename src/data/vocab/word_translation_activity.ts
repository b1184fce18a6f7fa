import { normalizeBookLanguage } from '../../common/book_language.ts';
import { FormatError } from '../../common/errors.ts';
import { parseIsoTime } from '../../common/iso_time.ts';
import { asObject, decodeJson } from '../json_values.ts';
import { markKept } from '../reading/guest_data.ts';
import { dayKey } from '../reading/reading_time.ts';
import { firstLetters } from '../records/first_letters.ts';
import type { RecordStorage } from '../records/record_owner.ts';
import { RecordOwner, storeRecords } from '../records/record_owner.ts';
import type { SessionManager } from '../session/session_manager.ts';

type Counts = ReadonlyMap<string, number>;

/** How often words were looked up on this device. */
export class WordTranslationActivitySnapshot {
  constructor(
    /** By word key. */
    readonly words: Counts = new Map(),
    /** By day, then by language. */
    readonly days: ReadonlyMap<string, Counts> = new Map(),
    readonly lastTranslated: ReadonlyMap<string, Date> = new Map(),
  ) {}

  get hasRecords(): boolean {
    return this.words.size > 0;
  }

  /** Every language in which something was looked up. */
  get languages(): ReadonlySet<string> {
    return new Set([...this.days.values()].flatMap((languages) => [...languages.keys()]));
  }

  count(word: string, language: string): number {
    return this.words.get(wordKey(word, language)) ?? 0;
  }

  countOnDay(date: Date, language?: string): number {
    const languages = this.days.get(dayKey(date)) ?? new Map<string, number>();
    if (language !== undefined) return languages.get(codeOf(language)) ?? 0;
    return [...languages.values()].reduce((sum, count) => sum + count, 0);
  }

  lastTranslatedAt(word: string, language: string): Date | undefined {
    return this.lastTranslated.get(wordKey(word, language));
  }
}

/** Counts lookups of words, in whatever edition. Words that begin alike are one record, the days of a year another. */
export class WordTranslationActivityStore {
  constructor(
    private readonly _session: SessionManager,
    private readonly _storage: RecordStorage,
  ) {}

  async record(language: string, word: string): Promise<void> {
    const owner = await RecordOwner.ofDevice(this._session);
    if (word.trim() === '') return;
    await owner.run('lookups', async () => {
      const now = new Date();
      const [code, key, day] = [codeOf(language), wordKey(word, language), dayKey(now)];
      const wordsKey = `${storageKey(owner)}.words.${code}.${firstLetters(word)}`;
      const daysKey = `${storageKey(owner)}.days.${day.slice(0, 4)}`;
      const { words, lastTranslated } = await this._read(wordsKey);
      const { days } = await this._read(daysKey);
      const last = lastTranslated.get(key);
      const changes = {
        [wordsKey]: encode({
          words: oneMore(words, key),
          lastTranslated: new Map(lastTranslated).set(key, last && last > now ? last : now),
        }),
        [daysKey]: encode({ days: new Map(days).set(day, oneMore(days.get(day), code)) }),
      };
      await storeRecords(this._storage.records, changes, '查词统计保存失败');
      await markKept(this._storage.preferences, owner.id, 'lookups');
    });
  }

  async load(): Promise<WordTranslationActivitySnapshot> {
    const owner = await RecordOwner.ofDevice(this._session);
    return owner.run('lookups', async () => {
      const parts = [];
      for await (const [, text] of this._storage.records.find(`${storageKey(owner)}.`)) parts.push(decode(text));
      return new WordTranslationActivitySnapshot(
        new Map(parts.flatMap(({ words }) => [...words])),
        new Map(parts.flatMap(({ days }) => [...days])),
        new Map(parts.flatMap(({ lastTranslated }) => [...lastTranslated])),
      );
    });
  }

  private async _read(key: string): Promise<WordTranslationActivitySnapshot> {
    const text = await this._storage.records.get(key);
    return text === undefined ? new WordTranslationActivitySnapshot() : decode(text);
  }
}

function storageKey({ id }: RecordOwner): string {
  return `vuna.word-activity.v1.${id}`;
}

function codeOf(language: string): string {
  return normalizeBookLanguage(language) ?? language;
}

function wordKey(word: string, language: string): string {
  return JSON.stringify([codeOf(language), word.trim().toLowerCase()]);
}

function oneMore(counts: Counts = new Map(), key: string): Counts {
  return new Map(counts).set(key, (counts.get(key) ?? 0) + 1);
}

function encode({ words, days, lastTranslated }: Partial<WordTranslationActivitySnapshot>): string {
  return JSON.stringify({
    ...(words && { words: Object.fromEntries(words) }),
    ...(days && { days: Object.fromEntries(Array.from(days, ([day, counts]) => [day, Object.fromEntries(counts)])) }),
    ...(lastTranslated && { lastTranslatedAt: Object.fromEntries(lastTranslated) }),
  });
}

function decode(text: string): WordTranslationActivitySnapshot {
  const { words = {}, days = {}, lastTranslatedAt: times = {} } = membersOf(decodeJson(text), '查词统计格式无效');
  return new WordTranslationActivitySnapshot(
    readCounts(words),
    new Map(Object.entries(membersOf(days, '每日查词统计格式无效')).map(([day, counts]) => [day, readCounts(counts)])),
    new Map(Object.entries(membersOf(times, '最近查词时间格式无效')).map(([key, time]) => [key, readTime(time)])),
  );
}

function readCounts(value: unknown): Counts {
  const counts = Object.entries(membersOf(value, '查词计数格式无效'));
  return new Map(
    counts.filter((entry): entry is [string, number] => Number.isInteger(entry[1]) && Number(entry[1]) >= 1),
  );
}

function readTime(value: unknown): Date {
  const time = typeof value === 'string' ? parseIsoTime(value) : undefined;
  if (!time) throw new FormatError('最近查词时间格式无效');
  return time;
}

function membersOf(value: unknown, problem: string): Readonly<Record<string, unknown>> {
  const members = asObject(value);
  if (!members) throw new FormatError(problem);
  return members;
}
