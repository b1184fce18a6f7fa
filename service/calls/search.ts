import { authorsOf, categoriesOf, coverOf } from '../catalog.ts';
import type { SampleBook } from '../content/catalog/sample_book.ts';
import type { LocalService } from '../local_service.ts';
import { succeeded } from '../replies.ts';
import { numberedPage } from './paging.ts';
import { ranked } from './rankings.ts';

const fold = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').replaceAll('’', "'").toLowerCase();

/** Tells whether some texts hold every word of the query. */
function matcher(query: URLSearchParams): (...texts: string[]) => boolean {
  const words = fold(query.get('q') ?? '').match(/\S+/g);
  return (...texts) => words?.every((word) => fold(texts.join(' ')).includes(word)) ?? false;
}

/** Searching the catalogue by title and author. */
export function addSearch(service: LocalService): void {
  const { accounts, catalog } = service;

  service.on(
    'GET',
    '/api/app/v1/search',
    accounts.only(({ url: { searchParams: query } }) => {
      const matches = matcher(query);
      const byTitle = (book: SampleBook) => Number(matches(book.title, book.titleZh));
      const books = catalog
        .find(Object.fromEntries(query))
        .filter((book) => matches(book.title, book.titleZh, book.author, book.authorZh));
      if ((query.get('sort') ?? 'relevance') === 'relevance') books.sort((a, b) => byTitle(b) - byTitle(a));
      return succeeded({
        books: numberedPage(books.map(catalog.describe), query),
        authors: authorsOf(catalog.books).filter((author) => matches(author.name, author.name_orig)),
      });
    }),
  );

  service.on(
    'GET',
    '/api/app/v1/search/hot',
    accounts.only(({ url }) => {
      const books = ranked(catalog, 'hot', url.searchParams.get('lang') ?? undefined).slice(0, 10);
      const texts = new Set(books.map(({ book }, i) => (i % 3 === 2 ? book.author : book.title)));
      return succeeded({ keywords: [...texts].map((text) => ({ text })), books });
    }),
  );

  service.on(
    'GET',
    '/api/app/v1/search/suggest',
    accounts.only(({ url: { searchParams: query } }) => {
      const matches = matcher(query);
      const books = catalog.find({ lang: query.get('lang') ?? undefined });
      const items = [
        ...authorsOf(books)
          .filter((author) => matches(author.name, author.name_orig))
          .map(({ id, name, name_orig: text }) => ({ type: 'author', id, text, sub: name })),
        ...categoriesOf(books)
          .flatMap((root) => [root, ...root.children])
          .filter(({ name }) => matches(name))
          .map(({ id, name }) => ({ type: 'category', id, text: name })),
        ...books
          .filter((book) => matches(book.title, book.titleZh))
          .map((book) => ({ type: 'book', id: book.id, text: book.title, sub: book.author, cover_url: coverOf(book) })),
      ];
      return succeeded({ items: items.slice(0, 10) });
    }),
  );

  service.on(
    'POST',
    '/api/app/v1/search/click',
    accounts.only(() => succeeded()),
  );
}
