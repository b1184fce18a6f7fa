import { FormatError } from '../../common/errors.ts';
import { parseIsoTime } from '../../common/format/iso_time.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { asWholeNumber, textForm } from '../../common/json_values.ts';
import { StoredForm } from '../records/stored_form.ts';
import { countReaders, countsForm } from './reading_metric_day.ts';

type Derived = 'identity' | 'translationRatio' | 'independentRatio';
type Methods = 'copyWith' | 'snapshot' | 'toJson';

type StoredRound = Omit<ReadingRound, Derived | Methods>;
export type RoundFields = Partial<StoredRound>;

/** One pass through one book, by one owner on one device: how much was read and translated, not which text. */
export class ReadingRound {
  readonly id: string = '';
  /** The catalogue's id of the book, or the library's for an imported one. */
  readonly bookKey: string = '';
  readonly deviceId: string = '';
  readonly title: string = '';
  readonly language: string = '';
  /** From 1 to 5; 0 when unknown. */
  readonly level: number = 0;
  readonly cefr: string = '';
  readonly wordCount: number = 0;
  /** The catalogue's id under which the round is sent; none for what stays on the device. */
  readonly serverBookId: string | undefined = undefined;
  readonly startedAt: Date = new Date(0);
  readonly updatedAt: Date = new Date(0);
  readonly finishedAt: Date | undefined = undefined;
  /** 1 at first; rises with every recorded change. */
  readonly revision: number = 1;
  readonly activeSeconds: number = 0;
  readonly wordLookups: number = 0;
  readonly sentenceLookups: number = 0;
  readonly paragraphLookups: number = 0;
  readonly readChars: number = 0;
  readonly translatedChars: number = 0;
  /** Its metric days were kept from its first change on, so the first of them holds that day's reading alone. */
  readonly keepsDays: boolean = false;
  /** Something about it has not reached the service yet. */
  readonly pending: boolean = false;

  constructor(fields: RoundFields) {
    Object.assign(this, fields);
  }

  /** Reads a stored round, or with `cloud` a row of the service. */
  static fromJson(json: JsonObject, { cloud = false } = {}): ReadingRound {
    const bookId = json['book_id'];
    const known = { ...json, id: json['round_id'] ?? json['id'], book_key: json['book_key'] ?? bookId };
    return new ReadingRound(form.read(cloud ? { ...known, server_book_id: textForm(bookId) } : known));
  }

  get identity(): string {
    return `${this.id}:${this.deviceId}`;
  }

  get translationRatio(): number | undefined {
    return this.readChars === 0 ? undefined : this.translatedChars / this.readChars;
  }

  get independentRatio(): number | undefined {
    const { translationRatio } = this;
    return translationRatio === undefined ? undefined : 1 - translationRatio;
  }

  copyWith(changes: RoundFields): ReadingRound {
    return new ReadingRound({ ...this, ...changes });
  }

  /** What the service gets. */
  snapshot(): JsonObject {
    return {
      book_id: this.serverBookId ?? this.bookKey,
      device_id: this.deviceId,
      revision: this.revision,
      started_at: this.startedAt.toISOString(),
      updated_at: this.updatedAt.toISOString(),
      ...countsForm.write(this),
    };
  }

  toJson(): JsonObject {
    return { ...this.snapshot(), ...form.write(this) };
  }
}

/** The round that reading goes on in comes first. */
export function newestFirst(rounds: Iterable<ReadingRound>): ReadingRound[] {
  return [...rounds].sort((a, b) => b.startedAt.getTime() - a.startedAt.getTime());
}

function readTime(value: unknown): Date {
  const time = typeof value === 'string' ? parseIsoTime(value) : undefined;
  if (!time) throw new FormatError('阅读记录时间无效');
  return time;
}

const form = new StoredForm<StoredRound>({
  id: textForm,
  bookKey: textForm,
  deviceId: textForm,
  title: textForm,
  language: textForm,
  level: asWholeNumber,
  cefr: textForm,
  wordCount: asWholeNumber,
  serverBookId: (value) => (value == null ? undefined : textForm(value)),
  startedAt: readTime,
  updatedAt: readTime,
  revision: asWholeNumber,
  ...countReaders,
  pending: (value) => value === true,
  finishedAt: (value) => (typeof value === 'string' ? parseIsoTime(value) : undefined),
  keepsDays: (value) => value === true,
});
