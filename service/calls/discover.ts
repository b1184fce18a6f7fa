import { authorsOf, categoriesOf, coverOf, languagesOf, levels } from '../catalog.ts';
import collections from '../content/catalog/collections.json' with { type: 'json' };
import type { LocalService } from '../local_service.ts';
import { failed, succeeded } from '../replies.ts';
import { numberedPage } from './paging.ts';
import { ranked, rankings } from './rankings.ts';

interface Asked {
  readonly lang: string | undefined;
  readonly query: URLSearchParams;
  readonly id: string;
}

const entries = { category: '分类', level: '分级', ranking: '榜单', collection: '书单', author: '作者', new: '新书' };

/** The ways into the catalogue: its home and store, rankings, categories, authors and book lists. */
export function addDiscover(service: LocalService): void {
  const { accounts, catalog } = service;

  /** An answer of undefined means that there is no such thing. */
  const get = (path: string, answer: (asked: Asked) => unknown) =>
    service.on(
      'GET',
      `/api/app/v1/${path}`,
      accounts.only(({ url: { searchParams: query }, params }) => {
        const data = answer({ lang: query.get('lang') ?? undefined, query, id: params['id'] ?? '' });
        return data === undefined ? failed(404, 404, '内容不存在') : succeeded(data);
      }),
    );

  const bookList = ({ id, title, description, books: notes }: (typeof collections)[number]) => {
    const books = Object.keys(notes).map((name) => catalog.books.find((book) => book.title === name)!);
    return {
      collection: { id, title, description, count: books.length, covers: books.map(coverOf).filter(Boolean) },
      books: books.map((book, i) => ({ book: catalog.describe(book), note: Object.values(notes)[i] })),
    };
  };

  const bookLists = (lang = 'all') =>
    collections.filter((list) => lang === 'all' || list.lang === lang).map((list) => bookList(list).collection);

  /** The reader's level and the next one; the nearest where the language has no such books. */
  const recommended = ({ lang, query }: Asked) => {
    const level = Number(query.get('level') ?? 1);
    const books = catalog.find({ lang });
    const distances = books.map((book) => Math.abs(book.level - level - 0.5));
    return books.filter((_, i) => distances[i] === Math.min(...distances)).map(catalog.describe);
  };

  get('categories', ({ lang }) => categoriesOf(catalog.find({ lang })));
  get('rankings', () => rankings.map(({ key, title, subtitle }) => ({ key, title, subtitle })));
  get('rankings/:id', ({ lang, query, id }) => numberedPage(ranked(catalog, id, lang), query));
  get('authors', ({ lang, query }) => numberedPage(authorsOf(catalog.find({ lang })), query));
  get('collections', ({ lang, query }) => numberedPage(bookLists(lang), query));
  get('collections/:id', ({ id }) => collections.filter((list) => list.id === id).map(bookList)[0]);

  get('authors/:id', ({ lang, id }) => {
    const [author] = authorsOf(catalog.find({ author: id }));
    return author && { author, books: catalog.find({ author: id, lang }).map(catalog.describe) };
  });

  get('discover/recommend', (asked) => {
    const { list, page } = numberedPage(recommended(asked), asked.query, Number(asked.query.get('page_size') ?? 6));
    return { page, books: list };
  });

  get('discover/home', (asked) => {
    const { lang, query } = asked;
    const books = catalog.find({ lang });
    const countOf = (level: number) => books.filter((book) => book.level === level).length;
    return {
      languages: languagesOf(catalog.books),
      sections: [
        {
          type: 'recommend',
          subtitle: query.has('level') ? '同档与进阶一档' : '',
          books: recommended(asked).slice(0, Number(query.get('recommend_size') ?? 6)),
        },
        { type: 'levels', levels: levels.map((entry) => ({ ...entry, count: countOf(entry.level) })) },
        {
          type: 'rankings',
          rankings: rankings.map(({ key, title }) => ({ key, title, books: ranked(catalog, key, lang).slice(0, 3) })),
        },
        { type: 'collections', collections: bookLists(lang) },
        { type: 'authors', authors: authorsOf(books).slice(0, 10) },
        { type: 'categories', categories: categoriesOf(books) },
      ],
    };
  });

  get('discover/store', ({ lang }) => {
    const row = (key: string, title: string, ranking: string) => {
      const books = ranked(catalog, ranking, lang).map(({ book }) => book);
      return { type: 'book_row', key, title, books: books.slice(0, 10) };
    };
    return {
      languages: languagesOf(catalog.books),
      entries: Object.entries(entries).map(([key, title]) => ({ key, title })),
      sections: [
        { type: 'ranking', key: 'rankings', rankings: ranked(catalog, 'hot', lang).slice(0, 3) },
        row('new_books', '新书上架', 'new'),
        { type: 'collection_feature', collections: bookLists(lang).slice(0, 2) },
        row('short_books', '短篇速读', 'short'),
        { type: 'category_grid', categories: categoriesOf(catalog.find({ lang })) },
      ],
    };
  });
}
