import type { LocalService } from '../local_service.ts';
import { succeeded, unknownBook } from '../replies.ts';
import { numberedPage } from './paging.ts';

interface Progress {
  cfi: string;
  percent: number;
  finishedAt: string | null;
  updatedAt: string;
}

/** By account and book. */
export function progressRecords({ state }: LocalService): Record<string, Record<string, Progress>> {
  return state.area('progress', () => ({}));
}

/** How far each account has read each catalogue book. */
export function addProgress(service: LocalService): void {
  const records = progressRecords(service);
  const booksOf = (userId: string) => (records[userId] ??= {});
  const progressOf = (userId: string, bookId: string) =>
    (booksOf(userId)[bookId] ??= { cfi: '', percent: 0, finishedAt: null, updatedAt: '' });
  const { accounts, catalog } = service;

  service.on(
    'GET',
    '/api/app/v1/progress',
    accounts.only(({ url }, userId) => {
      const bookId = url.searchParams.get('book_id') ?? '';
      const progress = booksOf(userId)[bookId];
      return succeeded(progress && { book_id: bookId, cfi: progress.cfi, percent: progress.percent });
    }),
  );

  service.on(
    'PUT',
    '/api/app/v1/progress',
    accounts.only(async ({ request }, userId) => {
      const { book_id: id, cfi, percent } = (await request.json()) as { book_id: string; cfi: string; percent: number };
      if (!catalog.get(id)) return unknownBook();
      Object.assign(progressOf(userId, id), { cfi, percent, updatedAt: new Date().toISOString() });
      return succeeded();
    }),
  );

  service.on(
    'PUT',
    '/api/app/v1/progress/finished',
    accounts.only(async ({ request }, userId) => {
      const { book_id: id, finished } = (await request.json()) as { book_id: string; finished: boolean };
      if (!catalog.get(id)) return unknownBook();
      const progress = progressOf(userId, id);
      progress.updatedAt = new Date().toISOString();
      progress.finishedAt = finished ? (progress.finishedAt ?? progress.updatedAt) : null;
      return succeeded({ finished_at: progress.finishedAt });
    }),
  );

  service.on(
    'GET',
    '/api/app/v1/progress/list',
    accounts.only(({ url }, userId) => {
      const status = url.searchParams.get('status') ?? 'all';
      const rows = Object.entries(booksOf(userId))
        .filter(([, { finishedAt }]) => status === 'all' || (status === 'finished') === (finishedAt !== null))
        .sort(([, a], [, b]) => b.updatedAt.localeCompare(a.updatedAt))
        .map(([id, { percent, finishedAt, updatedAt }]) => ({
          book_id: id,
          book: catalog.describeById(id),
          percent,
          finished_at: finishedAt,
          updated_at: updatedAt,
        }));
      return succeeded(numberedPage(rows, url.searchParams));
    }),
  );
}
