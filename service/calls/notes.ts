import type { LocalService } from '../local_service.ts';
import { failed, succeeded } from '../replies.ts';
import { pageOf } from './paging.ts';

interface Mark {
  readonly id: string;
  readonly book_id: string;
  readonly cfi: string;
  readonly created_at: string;
}

interface Note extends Mark {
  readonly quote: string;
  body: string;
}

/** Each account's notes and bookmarks in catalogue books. */
export function addNotes(service: LocalService): void {
  const notes = service.state.area<Record<string, Note[]>>('notes', () => ({}));
  const bookmarks = service.state.area<Record<string, Mark[]>>('bookmarks', () => ({}));
  const { accounts } = service;
  const made = () => ({ id: service.state.nextId(), created_at: new Date().toISOString() });
  const inBook = <T extends Mark>(marks: readonly T[] = [], bookId: string | null) =>
    marks.filter((mark) => bookId === null || mark.book_id === bookId);

  service.on(
    'GET',
    '/api/app/v1/notes',
    accounts.only(({ url: { searchParams: query } }, userId) => {
      return succeeded(pageOf(inBook(notes[userId], query.get('book_id')), query));
    }),
  );

  service.on(
    'POST',
    '/api/app/v1/notes',
    accounts.only(async ({ request }, userId) => {
      const note = { ...((await request.json()) as Omit<Note, 'id' | 'created_at'>), ...made() };
      (notes[userId] ??= []).unshift(note);
      return succeeded(note);
    }),
  );

  service.on(
    'PATCH',
    '/api/app/v1/notes/:id',
    accounts.only(async ({ request, params }, userId) => {
      const note = notes[userId]?.find(({ id }) => id === params['id']);
      if (!note) return failed(404, 404, '笔记已不存在');
      note.body = ((await request.json()) as Note).body;
      return succeeded(note);
    }),
  );

  service.on(
    'GET',
    '/api/app/v1/bookmarks',
    accounts.only(({ url }, userId) => succeeded({ list: inBook(bookmarks[userId], url.searchParams.get('book_id')) })),
  );

  service.on(
    'POST',
    '/api/app/v1/bookmarks',
    accounts.only(async ({ request }, userId) => {
      const bookmark = { ...((await request.json()) as Omit<Mark, 'id' | 'created_at'>), ...made() };
      (bookmarks[userId] ??= []).unshift(bookmark);
      return succeeded(bookmark);
    }),
  );

  for (const [path, all] of [
    ['notes', notes],
    ['bookmarks', bookmarks],
  ] as const) {
    service.on(
      'DELETE',
      `/api/app/v1/${path}/:id`,
      accounts.only(({ params }, userId) => {
        const index = (all[userId] ?? []).findIndex(({ id }) => id === params['id']);
        if (index < 0) return failed(404, 404, '内容已不存在');
        all[userId]!.splice(index, 1);
        return succeeded();
      }),
    );
  }
}
