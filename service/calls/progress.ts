import { sampleBooks } from '../content/sample_books.ts';
import type { LocalService } from '../local_service.ts';
import { failed, succeeded } from '../replies.ts';

interface Progress {
  cfi: string;
  percent: number;
  finishedAt: string | null;
  updatedAt: string;
}

/** How far each account has read each catalogue book. */
export function addProgress(service: LocalService): void {
  const records = service.state.area<Record<string, Record<string, Progress>>>('progress', () => ({}));
  const booksOf = (userId: string) => (records[userId] ??= {});
  const progressOf = (userId: string, bookId: string) =>
    (booksOf(userId)[bookId] ??= { cfi: '', percent: 0, finishedAt: null, updatedAt: '' });
  const { accounts } = service;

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
      if (!sampleBooks[id]) return failed(404, 10305, '书目不存在或未上架');
      Object.assign(progressOf(userId, id), { cfi, percent, updatedAt: new Date().toISOString() });
      return succeeded();
    }),
  );

  service.on(
    'PUT',
    '/api/app/v1/progress/finished',
    accounts.only(async ({ request }, userId) => {
      const { book_id: id, finished } = (await request.json()) as { book_id: string; finished: boolean };
      if (!sampleBooks[id]) return failed(404, 10305, '书目不存在或未上架');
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
      const page = Number(url.searchParams.get('page') ?? 1);
      const size = Number(url.searchParams.get('size') ?? 20);
      const rows = Object.entries(booksOf(userId))
        .filter(([, { finishedAt }]) => status === 'all' || (status === 'finished') === (finishedAt !== null))
        .sort(([, a], [, b]) => b.updatedAt.localeCompare(a.updatedAt))
        .map(([id, { percent, finishedAt, updatedAt }]) => ({
          book_id: id,
          book: sampleBooks[id],
          percent,
          finished_at: finishedAt,
          updated_at: updatedAt,
        }));
      return succeeded({ list: rows.slice((page - 1) * size, page * size), total: rows.length });
    }),
  );
}
