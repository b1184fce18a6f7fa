import type { JsonObject } from '../../common/json_values.ts';
import { asWholeNumber, textForm } from '../../common/json_values.ts';
import { recordOf } from '../../common/record_of.ts';
import type { ReadingRound } from './reading_round.ts';

export const readingCounters = [
  'readChars',
  'translatedChars',
  'wordLookups',
  'sentenceLookups',
  'paragraphLookups',
  'activeSeconds',
] as const;

/** What a round, one of its days or several of them have counted. */
export type ReadingCounts = Readonly<Record<(typeof readingCounters)[number], number>>;

type Derived = 'roundIdentity' | 'identity';
type Methods = 'snapshot' | 'toJson' | 'sameIdentity' | 'sameCounters' | 'isAheadOf' | 'copyWith';

/** The counters of a round as they stood at the end of one local day. They count from the round's beginning. */
export class ReadingMetricDay {
  readonly roundId: string = '';
  readonly deviceId: string = '';
  readonly bookKey: string = '';
  readonly serverBookId: string | undefined = undefined;
  readonly day: string = '';
  readonly readChars: number = 0;
  readonly translatedChars: number = 0;
  readonly wordLookups: number = 0;
  readonly sentenceLookups: number = 0;
  readonly paragraphLookups: number = 0;
  readonly activeSeconds: number = 0;
  /** The service doesn't have it yet. */
  readonly pending: boolean = false;

  constructor(fields: Partial<Omit<ReadingMetricDay, Derived | Methods>>) {
    Object.assign(this, fields);
  }

  static ofRound(round: ReadingRound, day: string): ReadingMetricDay {
    const { id: roundId, deviceId, bookKey, serverBookId } = round;
    return new ReadingMetricDay({
      roundId,
      deviceId,
      bookKey,
      serverBookId,
      day,
      ...recordOf(readingCounters, (counter) => round[counter]),
      pending: serverBookId !== undefined,
    });
  }

  /** Reads a stored day, or with `cloud` a row of the service. */
  static fromJson(json: JsonObject, { cloud = false } = {}): ReadingMetricDay {
    const bookId = textForm(json['book_id']);
    const serverBookId = cloud ? bookId || undefined : (json['server_book_id'] ?? undefined);
    return new ReadingMetricDay({
      roundId: textForm(json['round_id']),
      deviceId: textForm(json['device_id']),
      bookKey: cloud ? bookId : textForm(json['book_key'] ?? bookId),
      serverBookId: serverBookId === undefined ? undefined : textForm(serverBookId),
      day: textForm(json['day']),
      readChars: asWholeNumber(json['read_chars']),
      translatedChars: asWholeNumber(json['translated_chars']),
      wordLookups: asWholeNumber(json['word_lookups']),
      sentenceLookups: asWholeNumber(json['sentence_lookups']),
      paragraphLookups: asWholeNumber(json['paragraph_lookups']),
      activeSeconds: asWholeNumber(json['active_seconds']),
      pending: json['pending'] === true,
    });
  }

  /** The `identity` of the round that it belongs to. */
  get roundIdentity(): string {
    return `${this.roundId}:${this.deviceId}`;
  }

  get identity(): string {
    return `${this.roundIdentity}:${this.day}`;
  }

  sameIdentity(other: ReadingMetricDay): boolean {
    return other.identity === this.identity;
  }

  sameCounters(other: ReadingMetricDay): boolean {
    return readingCounters.every((counter) => other[counter] === this[counter]);
  }

  /** Counters only grow, so of two forms of a day this is the later one. */
  isAheadOf(other: ReadingMetricDay): boolean {
    return !this.sameCounters(other) && readingCounters.every((counter) => this[counter] >= other[counter]);
  }

  copyWith(changes: ConstructorParameters<typeof ReadingMetricDay>[0]): ReadingMetricDay {
    return new ReadingMetricDay({ ...this, ...changes });
  }

  /** What the service gets. */
  snapshot(): JsonObject {
    return {
      round_id: this.roundId,
      device_id: this.deviceId,
      book_id: this.serverBookId ?? this.bookKey,
      day: this.day,
      read_chars: this.readChars,
      translated_chars: this.translatedChars,
      word_lookups: this.wordLookups,
      sentence_lookups: this.sentenceLookups,
      paragraph_lookups: this.paragraphLookups,
      active_seconds: this.activeSeconds,
    };
  }

  toJson(): JsonObject {
    return {
      ...this.snapshot(),
      book_key: this.bookKey,
      server_book_id: this.serverBookId ?? null,
      pending: this.pending,
    };
  }
}

export function oldestFirst(days: Iterable<ReadingMetricDay>): ReadingMetricDay[] {
  return [...days].sort((a, b) => (a.day < b.day ? -1 : Number(a.day > b.day)));
}
