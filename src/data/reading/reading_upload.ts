import { SerialQueue } from '../../common/async/serial_queue.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { asObject, asWholeNumber, decodeJson } from '../../common/json_values.ts';
import { ApiException, UnreadableReply } from '../api/api_exception.ts';
import { isCatalogBook } from '../records/book_key.ts';
import type { RecordOwner, RecordStorage } from '../records/record_owner.ts';
import type { ServiceClient } from '../session/service_client.ts';
import type { ReadingMetricDay } from './reading_metric_day.ts';
import { deviceId, ReadingRecords } from './reading_records.ts';
import type { ReadingRound } from './reading_round.ts';
import { readingDaysByBook } from './reading_time.ts';

const batchSize = 200;

/** One upload at a time in the whole app, so that none sends what another has just sent. */
const uploads = new SerialQueue();

/** Rounds that the service refused for good, with the revision that it saw. */
const refusedRounds = new Map<string, number>();

/** Sends what the account has read in catalogue books, as far as the service doesn't have it yet. */
export class ReadingUpload {
  constructor(
    private readonly _storage: RecordStorage,
    private readonly _service: ServiceClient,
  ) {}

  /** Ends with the first failure; what was accepted until then isn't sent again. */
  run(owner: RecordOwner): Promise<void> {
    return uploads.run(async () => {
      const records = new ReadingRecords(this._storage, owner);
      const days: ReadingMetricDay[] = [];
      const refusedBooks = new Set<string>();
      for (const bookKey of await records.unsentBooks()) {
        for (const { id } of (await records.book(bookKey)).rounds) await this._sendRound(owner, records, bookKey, id);
        const book = await records.book(bookKey);
        const isRefused = (roundId: string) => refusedRounds.has(roundId);
        if (book.rounds.some(({ id }) => isRefused(id))) refusedBooks.add(bookKey);
        days.push(...book.days.filter((day) => isSendable(day) && !isRefused(day.roundId)));
      }
      for (const batch of batchesOf(days)) await this._sendDays(owner, records, batch);
      // The time read in a refused book would be refused as well, and with it that of the others.
      await this._sendTime(owner, records, refusedBooks);
    });
  }

  private async _sendRound(owner: RecordOwner, records: ReadingRecords, bookKey: string, id: string): Promise<void> {
    const round = (await records.book(bookKey)).rounds.find((each) => each.id === id);
    if (!isSendable(round) || refusedRounds.get(id) === round.revision) return;
    refusedRounds.delete(id);
    try {
      await this._put(owner, ['reading', 'rounds', id], round.snapshot());
    } catch (error) {
      if (isRefusal(error, 400, 404)) refusedRounds.set(id, round.revision);
      throw error;
    }
    await records.edit(bookKey, (book) => {
      const now = book.rounds.find((each) => each.id === id);
      // What was read meanwhile goes out next time.
      if (now && now.revision <= round.revision) book.putRound(now.copyWith({ pending: false }));
    });
  }

  private async _sendDays(
    owner: RecordOwner,
    records: ReadingRecords,
    days: readonly ReadingMetricDay[],
  ): Promise<void> {
    await this._put(owner, ['reading', 'metric-days'], { items: days.map((day) => day.snapshot()) });
    const isAsSent = (day: ReadingMetricDay) => days.some((sent) => sent.sameIdentity(day) && sent.sameCounters(day));
    for (const bookKey of new Set(days.map((day) => day.bookKey))) {
      await records.edit(bookKey, (book) => {
        for (const day of book.days.filter(isAsSent)) book.putDay(day.copyWith({ pending: false }));
      });
    }
  }

  private async _sendTime(
    owner: RecordOwner,
    records: ReadingRecords,
    refusedBooks: ReadonlySet<string>,
  ): Promise<void> {
    const accepted = new Map(Object.entries(asObject(decodeJson(await records.readTime('time.ack'))) ?? {}));
    const device = await deviceId(this._storage);
    const items = readingDaysByBook(this._storage.preferences, owner.id)
      .filter(([book]) => isCatalogBook(book) && !refusedBooks.has(book))
      .flatMap(([book, days]) =>
        Array.from(days, ([day, seconds]) => ({ book_id: book, device_id: device, day, seconds })),
      )
      .filter(({ book_id: book, day, seconds }) => seconds > asWholeNumber(accepted.get(`${book}|${day}`)));
    for (const batch of batchesOf(items)) {
      await this._put(owner, ['reading', 'time-days'], { items: batch });
      for (const { book_id: book, day, seconds } of batch) accepted.set(`${book}|${day}`, seconds);
      await records.storeTime('time.ack', JSON.stringify(Object.fromEntries(accepted)));
    }
  }

  /** A conflict means that the service has it already, or something newer. */
  private async _put(owner: RecordOwner, path: readonly string[], body: JsonObject): Promise<void> {
    try {
      await this._service.call('PUT', path, { body, scope: owner.scope, refusal: '阅读数据同步失败' });
    } catch (error) {
      if (!isRefusal(error, 409)) throw error;
    }
  }
}

/** The service itself has decided so, nothing on the way to it. */
function isRefusal(error: unknown, ...statuses: readonly number[]): boolean {
  return error instanceof ApiException && !(error instanceof UnreadableReply) && statuses.includes(error.status ?? 0);
}

/** An empty id would address the whole list at the service. */
function isSendable<T extends ReadingRound | ReadingMetricDay>(record: T | undefined): record is T {
  return (
    record !== undefined && record.pending && record.serverBookId !== undefined && !record.identity.startsWith(':')
  );
}

function* batchesOf<T>(items: readonly T[]): Generator<readonly T[]> {
  for (let from = 0; from < items.length; from += batchSize) yield items.slice(from, from + batchSize);
}
