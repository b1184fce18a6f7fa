import { FormatError } from '../../common/errors.ts';
import { parseIsoTime } from '../../common/format/iso_time.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { asWholeNumber, textForm } from '../../common/json_values.ts';

type Derived = 'identity' | 'translationRatio' | 'independentRatio';
type Methods = 'copyWith' | 'snapshot' | 'toJson';

export type RoundFields = Partial<Omit<ReadingRound, Derived | Methods>>;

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
    const finishedAt = json['finished_at'];
    const serverBookId = cloud ? textForm(json['book_id']) : json['server_book_id'];
    return new ReadingRound({
      id: textForm(json['round_id'] ?? json['id']),
      bookKey: textForm(json['book_key'] ?? json['book_id']),
      deviceId: textForm(json['device_id']),
      title: textForm(json['title']),
      language: textForm(json['language']),
      level: asWholeNumber(json['level']),
      cefr: textForm(json['cefr']),
      wordCount: asWholeNumber(json['word_count']),
      serverBookId: serverBookId == null ? undefined : textForm(serverBookId),
      startedAt: readTime(json['started_at']),
      updatedAt: readTime(json['updated_at']),
      finishedAt: typeof finishedAt === 'string' ? parseIsoTime(finishedAt) : undefined,
      revision: asWholeNumber(json['revision']),
      activeSeconds: asWholeNumber(json['active_seconds']),
      wordLookups: asWholeNumber(json['word_lookups']),
      sentenceLookups: asWholeNumber(json['sentence_lookups']),
      paragraphLookups: asWholeNumber(json['paragraph_lookups']),
      readChars: asWholeNumber(json['read_chars']),
      translatedChars: asWholeNumber(json['translated_chars']),
      keepsDays: json['keeps_days'] === true,
      pending: json['pending'] === true,
    });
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
      active_seconds: this.activeSeconds,
      read_chars: this.readChars,
      translated_chars: this.translatedChars,
      word_lookups: this.wordLookups,
      sentence_lookups: this.sentenceLookups,
      paragraph_lookups: this.paragraphLookups,
    };
  }

  toJson(): JsonObject {
    return {
      ...this.snapshot(),
      id: this.id,
      book_key: this.bookKey,
      title: this.title,
      language: this.language,
      level: this.level,
      cefr: this.cefr,
      word_count: this.wordCount,
      server_book_id: this.serverBookId ?? null,
      pending: this.pending,
      ...(this.finishedAt && { finished_at: this.finishedAt.toISOString() }),
      ...(this.keepsDays && { keeps_days: true }),
    };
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
