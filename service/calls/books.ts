import { serviceCode } from '../../src/data/api/service_code.ts';
import { authorIdOf, languagesOf } from '../catalog.ts';
import { drawCover } from '../content/catalog/covers.ts';
import type { SampleBook } from '../content/catalog/sample_book.ts';
import type { LocalService } from '../local_service.ts';
import { failed, succeeded, unknownBook } from '../replies.ts';
import { numberedPage } from './paging.ts';
import { progressRecords } from './progress.ts';
import { shelfRecords } from './shelf.ts';

type BookHandler = (book: SampleBook, userId: string, request: Request) => Response | Promise<Response>;

/** The books of the sample catalogue, each with its file, its cover and its ratings. */
export function addBooks(service: LocalService): void {
  const { accounts, catalog } = service;

  const onBook = (method: string, tail: string, handler: BookHandler) =>
    service.on(
      method,
      `/api/app/v1/books/:id${tail}`,
      accounts.only(({ params, request }, userId) => {
        const book = catalog.get(params['id']!);
        return book ? handler(book, userId, request) : unknownBook();
      }),
    );

  const mine = (book: SampleBook, userId: string) => {
    const item = shelfRecords(service)[userId]?.items[book.id];
    const { percent = 0, finishedAt = null } = progressRecords(service)[userId]?.[book.id] ?? {};
    return {
      on_shelf: item !== undefined,
      group_id: item?.groupId ?? null,
      progress: percent / 100,
      finished: finishedAt !== null,
      rating: catalog.votesFor(book)[userId] ?? null,
      can_rate: percent >= 30 || finishedAt !== null,
    };
  };

  service.on(
    'GET',
    '/api/app/v1/books',
    accounts.only(({ url: { searchParams: query } }) => {
      const books = catalog.find(Object.fromEntries(query));
      const facets = query.has('facets') ? { langs: languagesOf(books) } : undefined;
      return succeeded({ ...numberedPage(books.map(catalog.describe), query), facets });
    }),
  );

  onBook('GET', '', (book, userId) => {
    const others = (filters: Record<string, string>) =>
      catalog
        .find({ lang: book.lang, ...filters })
        .filter((other) => other !== book)
        .slice(0, 6)
        .map(catalog.describe);
    return succeeded({
      ...catalog.describe(book),
      download_url: `/api/app/v1/books/${book.id}/file`,
      same_author: others({ author: authorIdOf(book) }),
      similar: others({ level: `${book.level}` }),
      my: mine(book, userId),
    });
  });

  onBook('GET', '/file', (book) => {
    const file = book.file();
    const headers = { 'content-type': 'application/epub+zip', 'content-length': `${file.length}` };
    return new Response(file, { headers });
  });

  // Open to all: the cards of categories ask for theirs without credentials.
  service.on('GET', '/api/app/v1/books/:id/cover', ({ params }) => {
    const book = catalog.get(params['id']!);
    if (!book) return unknownBook();
    const headers = { 'content-type': book.cover ? 'image/png' : 'image/svg+xml' };
    return new Response(book.cover ?? drawCover(book), { headers });
  });

  onBook('PUT', '/rating', async (book, userId, request) => {
    const { rating } = (await request.json()) as { rating: string };
    if (accounts.get(userId).type === 'guest') return failed(403, serviceCode.accountNeeded, '请先登录');
    if (!accounts.identityOf(userId, 'phone')) return failed(403, serviceCode.phoneNeeded, '请先绑定手机号');
    if (!['good', 'fair', 'poor'].includes(rating)) return failed(400, 400, '评价无效');
    const before = mine(book, userId);
    if (!before.can_rate && before.rating === null)
      return failed(403, serviceCode.readTooLittle, '读到 30% 后可以评价');
    catalog.votesFor(book)[userId] = rating;
    return succeeded({ rating: catalog.ratingOf(book), mine: rating });
  });

  onBook('DELETE', '/rating', (book, userId) => {
    delete catalog.votesFor(book)[userId];
    return succeeded();
  });
}
