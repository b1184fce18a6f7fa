import {
  authors,
  genres,
  hasLevel,
  languages,
  namesOf,
  profiles,
  type Work,
  works,
} from '../content/reading_guide/publication.ts';
import type { LocalService } from '../local_service.ts';
import { failed, succeeded } from '../replies.ts';

type Query = Readonly<Record<string, string | undefined>>;

const homeAuthors = 6;
const unrated = 6;
const orders: Readonly<Record<string, (a: Work, b: Work) => number>> = {
  recommended: () => 0,
  popular: (a, b) => b.popularity - a.popularity,
  easy: ({ difficulty: a }, { difficulty: b }) => (a.min || unrated) - (b.min || unrated) || a.max - b.max,
};

/** The reading guide, page by page. Adding it again with another version publishes that one. */
export function addReadingGuide(service: LocalService, version = '1'): void {
  service.on('GET', '/api/public/v1/reading-guide/browse', ({ url }) => {
    const query: Query = Object.fromEntries(url.searchParams);
    const { view = '', sort = 'recommended', cursor = `${version}.0` } = query;
    const limit = Number(query['limit']);
    const [, cursorVersion, offset] = /^(\d+)\.(\d+)$/.exec(cursor) ?? [];
    const known = ['home', 'books', 'authors', 'categories'].includes(view) && Object.hasOwn(orders, sort);
    if (!known || !offset || !Number.isInteger(limit) || limit < 1 || limit > 60) return failed(400, 400, '参数无效');
    if (cursorVersion !== version) return failed(409, 409, '阅读推荐已更新');

    const start = Number(offset);
    const pageOf = <T>(all: readonly T[]) => ({
      entries: all.slice(start, start + limit),
      paging: { total: all.length, next_cursor: start + limit < all.length ? `${version}.${start + limit}` : null },
    });
    const inLanguage = works.filter(({ language }) => language === (query['language'] ?? language));

    if (view === 'categories') {
      const counts = countsOf(inLanguage);
      const total = Object.keys(counts.category_counts).length;
      return succeeded({ ...publicationOf(version, [], []), ...counts, total, next_cursor: null });
    }
    if (view === 'authors') {
      const { entries, paging } = pageOf(authors.filter(({ names }) => mentions(names, query['q'])));
      return succeeded({ ...publicationOf(version, [], entries), ...paging });
    }
    const { entries, paging } = pageOf(inLanguage.filter((work) => fits(work, query)).sort(orders[sort]));
    if (view === 'books') return succeeded({ ...publicationOf(version, entries, []), ...paging });
    const writers = authors.filter((author) => author.works.some((work) => isOriginalIn(work, query['language'])));
    const publication = publicationOf(version, entries, writers.slice(0, homeAuthors));
    return succeeded({ ...publication, ...countsOf(inLanguage), ...paging });
  });
}

/** Every page names all languages and genres, since the app makes its filters of them. */
function publicationOf(version: string, items: readonly Work[], listed: typeof authors) {
  const rows = listed.map(({ row }) => row);
  const named = new Set([...items, ...rows].map(({ author_id }) => author_id));
  return {
    schema_version: 1,
    version,
    locale: 'zh-Hans',
    languages,
    categories: genres,
    items,
    authors: profiles.filter(({ id }) => named.has(id)),
    author_rows: rows,
  };
}

/** Whatever level is chosen: a tap on a level or a genre opens all its works. */
function countsOf(counted: readonly Work[]) {
  const filled = genres
    .map(({ id }) => ({ id, own: counted.filter(({ tags }) => tags.includes(id)) }))
    .filter(({ own }) => own.length > 0);
  const coverOf = ({ id, own }: (typeof filled)[number]) => {
    const { work_id, title, author } = own.find(({ tags }) => tags[0] === id) ?? own[0]!;
    return { work_id, title, author };
  };
  return {
    level_counts: Object.fromEntries(
      [1, 2, 3, 4, 5].map((level) => [level, counted.filter((work) => hasLevel(work, level)).length]),
    ),
    category_counts: Object.fromEntries(filled.map(({ id, own }) => [id, own.length])),
    category_covers: Object.fromEntries(filled.map((genre) => [genre.id, coverOf(genre)])),
  };
}

function isOriginalIn({ language, edition }: Work, wanted: string | undefined): boolean {
  return edition === 'original' && language === (wanted ?? language);
}

function fits(work: Work, { level, category, length, author_id, author, q }: Query): boolean {
  return (
    (!level || hasLevel(work, Number(level))) &&
    (!category || work.tags.includes(category)) &&
    (!length || work.length === length) &&
    (!author_id || work.author_id === author_id) &&
    (!author || fold(work.author) === fold(author)) &&
    mentions(namesOf(work), q)
  );
}

function mentions(names: readonly string[], search = ''): boolean {
  const text = fold(names.join(' '));
  return fold(search)
    .split(/\s+/)
    .every((word) => text.includes(word));
}

function fold(text: string): string {
  return text.normalize('NFD').replace(/\p{M}/gu, '').replaceAll('’', "'").toLowerCase();
}
