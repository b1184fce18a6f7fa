import { serviceCode } from '../../src/data/api/service_code.ts';
import type { LocalService } from '../local_service.ts';
import { failed, succeeded, unknownBook } from '../replies.ts';
import { pageOf } from './paging.ts';

type Row = Record<string, string | number>;

interface ReadingRecords {
  /** Each by what identifies it. */
  readonly rounds: Record<string, Row>;
  readonly days: Record<string, Row>;
  readonly times: Record<string, Row>;
}

const counters = [
  'read_chars',
  'translated_chars',
  'word_lookups',
  'sentence_lookups',
  'paragraph_lookups',
  'active_seconds',
];

/** What each account has read in catalogue books, device by device. */
export function addReadingRecords(service: LocalService): void {
  const all = service.state.area<Record<string, ReadingRecords>>('reading', () => ({}));
  const recordsOf = (userId: string) => (all[userId] ??= { rounds: {}, days: {}, times: {} });
  const { accounts } = service;

  service.on(
    'PUT',
    '/api/app/v1/reading/rounds/:id',
    accounts.only(async ({ request, params }, userId) => {
      const round: Row = { ...((await request.json()) as Row), round_id: params['id']! };
      if (!service.catalog.get(String(round['book_id']))) return unknownBook();
      const { rounds } = recordsOf(userId);
      const key = `${params['id']}:${round['device_id']}`;
      if (Number(rounds[key]?.['revision'] ?? 0) > Number(round['revision']))
        return failed(409, serviceCode.recordOutdated, '记录已更新');
      rounds[key] = round;
      return succeeded();
    }),
  );

  service.on(
    'GET',
    '/api/app/v1/reading/rounds',
    accounts.only(({ url }, userId) => {
      const bookId = url.searchParams.get('book_id');
      const rows = Object.values(recordsOf(userId).rounds).filter(
        (row) => bookId === null || String(row['book_id']) === bookId,
      );
      return succeeded(pageOf(rows, url.searchParams));
    }),
  );

  // A request that arrives late must not take back what a later one has brought: these numbers only grow.
  service.on(
    'PUT',
    '/api/app/v1/reading/metric-days',
    accounts.only(async ({ request }, userId) => {
      const { days } = recordsOf(userId);
      for (const day of ((await request.json()) as { items: Row[] }).items) {
        const key = `${day['round_id']}:${day['device_id']}:${day['day']}`;
        const isOlder = counters.some((counter) => Number(day[counter]) < Number(days[key]?.[counter] ?? 0));
        if (!isOlder) days[key] = day;
      }
      return succeeded();
    }),
  );

  service.on(
    'PUT',
    '/api/app/v1/reading/time-days',
    accounts.only(async ({ request }, userId) => {
      const { times } = recordsOf(userId);
      for (const time of ((await request.json()) as { items: Row[] }).items) {
        const key = `${time['book_id']}:${time['device_id']}:${time['day']}`;
        if (Number(time['seconds']) > Number(times[key]?.['seconds'] ?? 0)) times[key] = time;
      }
      return succeeded();
    }),
  );

  for (const [path, area] of [
    ['metric-days', 'days'],
    ['time-days', 'times'],
  ] as const) {
    service.on(
      'GET',
      `/api/app/v1/reading/${path}`,
      accounts.only((_, userId) => succeeded({ list: Object.values(recordsOf(userId)[area]) })),
    );
  }
}
