import type { JsonObject } from '../../common/json_values.ts';
import { asWholeNumber, textForm } from '../../common/json_values.ts';
import { recordOf } from '../../common/record_of.ts';
import { StoredForm } from '../records/stored_form.ts';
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

export const countReaders = recordOf(readingCounters, () => asWholeNumber);
export const countsForm = new StoredForm<ReadingCounts>(countReaders);

type Derived = 'roundIdentity' | 'identity';
type Methods = 'snapshot' | 'toJson' | 'sameIdentity' | 'sameCounters' | 'isAheadOf' | 'copyWith';

type DayFields = Omit<ReadingMetricDay, Derived | Methods>;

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

  constructor(fields: Partial<DayFields>) {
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
    const bookId = json['book_id'];
    const known = cloud
      ? { ...json, book_key: bookId, server_book_id: textForm(bookId) || undefined }
      : { ...json, book_key: json['book_key'] ?? bookId };
    return new ReadingMetricDay(form.read(known));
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

  copyWith(changes: Partial<DayFields>): ReadingMetricDay {
    return new ReadingMetricDay({ ...this, ...changes });
  }

  /** What the service gets. */
  snapshot(): JsonObject {
    return {
      round_id: this.roundId,
      device_id: this.deviceId,
      book_id: this.serverBookId ?? this.bookKey,
      day: this.day,
      ...countsForm.write(this),
    };
  }

  toJson(): JsonObject {
    return { ...this.snapshot(), ...form.write(this) };
  }
}

export function oldestFirst(days: Iterable<ReadingMetricDay>): ReadingMetricDay[] {
  return [...days].sort((a, b) => (a.day < b.day ? -1 : Number(a.day > b.day)));
}

const form = new StoredForm<DayFields>({
  roundId: textForm,
  deviceId: textForm,
  bookKey: textForm,
  serverBookId: (value) => (value == null ? undefined : textForm(value)),
  day: textForm,
  ...countReaders,
  pending: (value) => value === true,
});
