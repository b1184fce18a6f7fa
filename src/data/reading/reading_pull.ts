/*
 * Brings reading data from the service to the device, each request going out in the owner's scope.
 * Rounds are gathered page by page and handed to the caller without being stored. Metric days are
 * merged into the stored records book by book, and time days are kept as one JSON text that the
 * next fetch replaces and that can be read back without a request.
 */
import { groupBy } from '../../common/group_by.ts';
import { asObject, asWholeNumber, decodeJson, objectsOf, textForm } from '../../common/json_values.ts';
import { collectLearningPages } from '../records/collect_learning_pages.ts';
import type { RecordOwner, RecordStorage } from '../records/record_owner.ts';
import type { ServiceClient } from '../session/service_client.ts';
import { ReadingMetricDay } from './reading_metric_day.ts';
import { ReadingRecords } from './reading_records.ts';
import { ReadingRound } from './reading_round.ts';
import type { ReadingTimeDay } from './reading_time.ts';

/** Fetches what the account's other devices have read. Rounds are only shown; days and times are kept. */
export class ReadingPull {
  constructor(
    private readonly _storage: RecordStorage,
    private readonly _service: ServiceClient,
  ) {}

  async rounds(owner: RecordOwner, bookKey: string | undefined): Promise<readonly ReadingRound[]> {
    const rows = await collectLearningPages(
      () => owner.check(),
      (query) => this._get(owner, ['reading', 'rounds'], query),
      bookKey === undefined ? {} : { book_id: bookKey },
    );
    // A row whose start or update time can't be read throws here, so the whole call fails rather
    // than leaving that round out.
    return rows.map((row) => ReadingRound.fromJson(row, { cloud: true }));
  }

  async metricDays(owner: RecordOwner): Promise<void> {
    const list = asObject(await this._get(owner, ['reading', 'metric-days']))?.['list'];
    // The date is part of a day's identity, so dateless rows of one round would all pass for the
    // same day.
    const pulled = objectsOf(list)
      .map((row) => ReadingMetricDay.fromJson(row, { cloud: true }))
      .filter(({ day }) => day !== '');
    const records = new ReadingRecords(this._storage, owner);
    // A stored day that still waits to be sent is never replaced. Otherwise no counter may be
    // lower and one must be higher: 150 characters and 3 lookups replace 100 and 3, but 150 and 2
    // don't.
    const isNews = (day: ReadingMetricDay, known: ReadingMetricDay | undefined) =>
      !known || (!known.pending && day.isAheadOf(known));
    const stored = new Map((await records.allDays()).map((day) => [day.identity, day]));
    const news = pulled.filter((day) => isNews(day, stored.get(day.identity)));
    for (const [bookKey, days] of groupBy(news, (day) => day.bookKey)) {
      await records.edit(bookKey, (book) => {
        // The stored days may have changed since they were compared above, so the same test runs
        // again on what the edit finds.
        const known = new Map(book.days.map((day) => [day.identity, day]));
        for (const day of days) if (isNews(day, known.get(day.identity))) book.putDay(day);
      });
    }
  }

  async timeDays(owner: RecordOwner): Promise<void> {
    const list = asObject(await this._get(owner, ['reading', 'time-days']))?.['list'];
    // A reply without a list leaves the earlier text in place; an empty list does replace it.
    if (!Array.isArray(list)) return;
    await new ReadingRecords(this._storage, owner).storeTime('time.cloud', JSON.stringify(list));
  }

  /** The times as they were last fetched. */
  async knownTimeDays(owner: RecordOwner): Promise<readonly ReadingTimeDay[]> {
    const known = await new ReadingRecords(this._storage, owner).readTime('time.cloud');
    return objectsOf(decodeJson(known)).map((row) => ({
      bookKey: textForm(row['book_id']),
      deviceId: textForm(row['device_id']),
      day: textForm(row['day']),
      seconds: asWholeNumber(row['seconds']),
    }));
  }

  private _get(
    owner: RecordOwner,
    path: readonly string[],
    query?: Readonly<Record<string, string>>,
  ): Promise<unknown> {
    return this._service.call('GET', path, { query, scope: owner.scope, refusal: '阅读数据同步失败' });
  }
}
