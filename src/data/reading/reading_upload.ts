import { groupBy } from '../../common/group_by.ts';
import { SerialQueue } from '../../common/serial_queue.ts';
import { ApiException, UnreadableReply } from '../api/api_exception.ts';
import type { JsonObject } from '../json_values.ts';
import { asObject, asWholeNumber, decodeJson } from '../json_values.ts';
import { isCatalogueBook } from '../records/book_key.ts';
import type { RecordOwner } from '../records/record_owner.ts';
import type { ServiceClient } from '../session/service_client.ts';
import type { ReadingMetricDay } from './reading_metric_day.ts';
import type { ReadingStorage } from './reading_records.ts';
import { deviceId, inReadingRecords, storeReading } from './reading_records.ts';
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
    private readonly _storage: ReadingStorage,
    private readonly _service: ServiceClient,
  ) {}

  /** Ends with the first failure; what was accepted until then isn't sent again. */
  run(owner: RecordOwner): Promise<void> {
    return uploads.run(async () => {
      const unsent = await inReadingRecords(this._storage, owner, (records) => records.unsent());
      for (const [roundId, bookKey] of unsent) await this._sendRound(owner, roundId, bookKey);
      const accepted = [...unsent.keys()].filter((roundId) => !refusedRounds.has(roundId));
      await this._sendDays(owner, accepted);
      await inReadingRecords(this._storage, owner, (records) => records.forgetSent(accepted));
      // Their time would be refused as well, and with it that of other books.
      const refusedBooks = [...unsent].filter(([roundId]) => refusedRounds.has(roundId)).map(([, bookKey]) => bookKey);
      await this._sendTime(owner, new Set(refusedBooks));
    });
  }

  private async _sendRound(owner: RecordOwner, roundId: string, bookKey: string): Promise<void> {
    const round = await inReadingRecords(this._storage, owner, (records) => records.round(bookKey, roundId));
    if (!isSendable(round) || refusedRounds.get(roundId) === round.revision) return;
    refusedRounds.delete(roundId);
    try {
      await this._put(owner, ['reading', 'rounds', roundId], round.snapshot());
    } catch (error) {
      const isDecided = error instanceof ApiException && !(error instanceof UnreadableReply);
      if (isDecided && (error.status === 400 || error.status === 404)) refusedRounds.set(roundId, round.revision);
      throw error;
    }
    await inReadingRecords(this._storage, owner, async (records) => {
      const now = await records.round(bookKey, roundId);
      // What was read meanwhile goes out next time.
      if (now && now.revision <= round.revision) await records.save({ rounds: [now.copyWith({ pending: false })] });
    });
  }

  private async _sendDays(owner: RecordOwner, roundIds: readonly string[]): Promise<void> {
    const days: ReadingMetricDay[] = [];
    for (const roundId of roundIds) {
      const ofRound = await inReadingRecords(this._storage, owner, (records) => records.daysOf(roundId));
      days.push(...ofRound.filter(isSendable));
    }
    for (const batch of batchesOf(days)) {
      await this._put(owner, ['reading', 'metric-days'], { items: batch.map((day) => day.snapshot()) });
      await inReadingRecords(this._storage, owner, async (records) => {
        const unchanged: ReadingMetricDay[] = [];
        for (const [roundId, sent] of groupBy(batch, (day) => day.roundId)) {
          const isAsSent = (day: ReadingMetricDay) => sent.some((each) => each.sameIdentity(day) && each.sameCounters(day));
          unchanged.push(...(await records.daysOf(roundId)).filter(isAsSent));
        }
        await records.save({ days: unchanged.map((day) => day.copyWith({ pending: false })) });
      });
    }
  }

  private async _sendTime(owner: RecordOwner, refusedBooks: ReadonlySet<string>): Promise<void> {
    const { preferences, records } = this._storage;
    const acceptedKey = `vuna.reading.time.ack.v1.${owner.id}`;
    const accepted = new Map(Object.entries(asObject(decodeJson(await records.get(acceptedKey))) ?? {}));
    const device = await deviceId(this._storage);
    const items = readingDaysByBook(preferences, owner.id)
      .filter(([book]) => isCatalogueBook(book) && !refusedBooks.has(book))
      .flatMap(([book, days]) => Array.from(days, ([day, seconds]) => ({ book_id: book, device_id: device, day, seconds })))
      .filter(({ book_id: book, day, seconds }) => seconds > asWholeNumber(accepted.get(`${book}|${day}`)));
    for (const batch of batchesOf(items)) {
      await this._put(owner, ['reading', 'time-days'], { items: batch });
      for (const { book_id: book, day, seconds } of batch) accepted.set(`${book}|${day}`, seconds);
      await storeReading(this._storage, owner, { [acceptedKey]: JSON.stringify(Object.fromEntries(accepted)) });
    }
  }

  /** A conflict means that the service has it already, or something newer. */
  private async _put(owner: RecordOwner, path: readonly string[], body: JsonObject): Promise<void> {
    try {
      await this._service.call('PUT', path, { body, scope: owner.scope, refusal: '阅读数据同步失败' });
    } catch (error) {
      if (!(error instanceof ApiException && error.status === 409)) throw error;
    }
  }
}

/** An empty id would address the whole list at the service. */
function isSendable<T extends ReadingRound | ReadingMetricDay>(record: T | undefined): record is T {
  return record !== undefined && record.pending && record.serverBookId !== undefined && !record.identity.startsWith(':');
}

function* batchesOf<T>(items: readonly T[]): Generator<readonly T[]> {
  for (let from = 0; from < items.length; from += batchSize) yield items.slice(from, from + batchSize);
}
