import { normalizeBookLanguage } from '../../common/book_language.ts';
import { FormatError } from '../../common/errors.ts';
import { dayKey } from '../../common/format/format_date.ts';
import { parseIsoTime } from '../../common/format/iso_time.ts';
import { groupBy } from '../../common/group_by.ts';
import { asObject, decodeJson } from '../../common/json_values.ts';
import { sum } from '../../common/sum.ts';
import type { RecordChanges } from '../../platform/storage/records.ts';
import { markKept } from '../records/guest_data.ts';
import { takeOver } from '../records/older_form.ts';
import type { RecordStorage } from '../records/record_owner.ts';
import { RecordOwner, storeRecords } from '../records/record_owner.ts';
import type { SessionManager } from '../session/session_manager.ts';
import type { VocabEntry } from './vocab_entry.ts';

const refusal = '查词统计保存失败';

type Counts = ReadonlyMap<string, number>;
type LookedUp = Pick<VocabEntry, 'surface' | 'sourceLang'>;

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

  count(word: LookedUp): number {
    return this.words.get(wordKey(word)) ?? 0;
  }

  countOnDay(date: Date, language?: string): number {
    const languages = this.days.get(dayKey(date)) ?? new Map<string, number>();
    if (language !== undefined) return languages.get(codeOf(language)) ?? 0;
    return sum(languages.values());
  }

  lastTranslatedAt(word: LookedUp): Date | undefined {
    return this.lastTranslated.get(wordKey(word));
  }
}

/**
 * Counts lookups of words, in whatever edition. Words that begin alike are one record, the days of a year another. Each
 * has the form in which all lookups were one text at first.
 */
export class WordTranslationActivityStore {
  constructor(
    private readonly _session: SessionManager,
    private readonly _storage: RecordStorage,
  ) {}

  async record(word: LookedUp): Promise<void> {
    if (word.surface.trim() === '') return;
    await this._run(async (owner) => {
      const now = new Date();
      const [code, key, day] = [codeOf(word.sourceLang), wordKey(word), dayKey(now)];
      const [wordsKey, daysKey] = [wordsRecord(owner, key), daysRecord(owner, day)];
      const [{ words, lastTranslated }, { days }] = await this._read(wordsKey, daysKey);
      const last = lastTranslated.get(key);
      const latest = new Map(lastTranslated).set(key, last && last > now ? last : now);
      const changes = {
        [wordsKey]: encode(new WordTranslationActivitySnapshot(oneMore(words, key), undefined, latest)),
        [daysKey]: encode(
          new WordTranslationActivitySnapshot(undefined, new Map(days).set(day, oneMore(days.get(day), code))),
        ),
      };
      await markKept(this._storage.preferences, owner.id, 'lookups', refusal);
      await storeRecords(this._storage.records, changes, refusal);
    });
  }

  load(): Promise<WordTranslationActivitySnapshot> {
    return this._run(async (owner) => {
      const parts = [];
      for await (const [, text] of this._storage.records.find(`${storageKey(owner)}.`)) parts.push(decode(text));
      return join(parts);
    });
  }

  private async _run<T>(step: (owner: RecordOwner) => Promise<T>): Promise<T> {
    const owner = await RecordOwner.ofDevice(this._session);
    return owner.run('lookups', async () => {
      await takeOver(this._storage, storageKey(owner), refusal, (text) => this._divide(owner, decode(text)));
      return step(owner);
    });
  }

  private async _read<const K extends readonly string[]>(...keys: K) {
    const texts = await this._storage.records.getAll(keys);
    return texts.map((text) => decode(text ?? '{}')) as { [I in keyof K]: WordTranslationActivitySnapshot };
  }

  /** What is counted already stays: it came from the same text. */
  private async _divide(owner: RecordOwner, older: WordTranslationActivitySnapshot): Promise<RecordChanges> {
    const { words, days, lastTranslated } = older;
    const ofWord = (key: string, count: number) => {
      const time = lastTranslated.get(key);
      return new WordTranslationActivitySnapshot(new Map([[key, count]]), undefined, new Map(time && [[key, time]]));
    };
    const single = [
      ...Array.from(words, ([key, count]) => [wordsRecord(owner, key), ofWord(key, count)] as const),
      ...Array.from(days, (day) => {
        return [daysRecord(owner, day[0]), new WordTranslationActivitySnapshot(undefined, new Map([day]))] as const;
      }),
    ];
    const changes: Record<string, string> = {};
    for (const [record, parts] of groupBy(single, ([key]) => key)) {
      const [known] = await this._read(record);
      changes[record] = encode(join([...parts.map(([, part]) => part), known]));
    }
    if (older.hasRecords) await markKept(this._storage.preferences, owner.id, 'lookups', refusal);
    return changes;
  }
}

function storageKey({ id }: RecordOwner): string {
  return `vuna.word-activity.v1.${id}`;
}

function wordsRecord(owner: RecordOwner, key: string): string {
  return `${storageKey(owner)}.words.${[...key].slice(0, 10).join('')}`;
}

function daysRecord(owner: RecordOwner, day: string): string {
  return `${storageKey(owner)}.days.${day.slice(0, 4)}`;
}

function codeOf(language: string): string {
  return normalizeBookLanguage(language) ?? language;
}

function wordKey({ surface, sourceLang }: LookedUp): string {
  return JSON.stringify([codeOf(sourceLang), surface.trim().toLowerCase()]);
}

function oneMore(counts: Counts = new Map(), key: string): Counts {
  return new Map(counts).set(key, (counts.get(key) ?? 0) + 1);
}

/** Of two parts that know the same, the later one counts. */
function join(parts: readonly WordTranslationActivitySnapshot[]): WordTranslationActivitySnapshot {
  return new WordTranslationActivitySnapshot(
    joinMaps(parts.map(({ words }) => words)),
    joinMaps(parts.map(({ days }) => days)),
    joinMaps(parts.map(({ lastTranslated }) => lastTranslated)),
  );
}

function joinMaps<T>(maps: readonly ReadonlyMap<string, T>[]): ReadonlyMap<string, T> {
  const joined = new Map<string, T>();
  for (const map of maps) map.forEach((value, key) => joined.set(key, value));
  return joined;
}

function encode({ words, days, lastTranslated }: WordTranslationActivitySnapshot): string {
  return JSON.stringify({
    words: Object.fromEntries(words),
    days: Object.fromEntries(Array.from(days, ([day, counts]) => [day, Object.fromEntries(counts)])),
    lastTranslatedAt: Object.fromEntries(lastTranslated),
  });
}

function decode(text: string): WordTranslationActivitySnapshot {
  const { words = {}, days = {}, lastTranslatedAt: times = {} } = membersOf(decodeJson(text), '查词统计格式无效');
  return new WordTranslationActivitySnapshot(
    readCounts(words),
    readMap(days, '每日查词统计格式无效', readCounts),
    readMap(times, '最近查词时间格式无效', readTime),
  );
}

/** Leaves out the members of which `read` makes nothing. */
function readMap<T>(value: unknown, problem: string, read: (member: unknown) => T | undefined): ReadonlyMap<string, T> {
  const members = membersOf(value, problem);
  const map = new Map<string, T>();
  for (const key of Object.keys(members)) {
    const member = read(members[key]);
    if (member !== undefined) map.set(key, member);
  }
  return map;
}

function readCounts(value: unknown): Counts {
  const isCount = (count: unknown): count is number => Number.isInteger(count) && Number(count) >= 1;
  return readMap(value, '查词计数格式无效', (count) => (isCount(count) ? count : undefined));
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
