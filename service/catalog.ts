import { groupBy } from '../src/common/group_by.ts';
import authorFacts from './content/catalog/authors.json' with { type: 'json' };
import categories from './content/catalog/categories.json' with { type: 'json' };
import { hasCover } from './content/catalog/covers.ts';
import type { SampleBook } from './content/catalog/sample_book.ts';
import { shortBooks } from './content/catalog/short_books.ts';
import type { ServiceState } from './service_state.ts';

export const levels = [
  { level: 1, cefr: 'A2', label: '入门' },
  { level: 2, cefr: 'B1', label: '初阶' },
  { level: 3, cefr: 'B2', label: '中阶' },
  { level: 4, cefr: 'C1', label: '高阶' },
  { level: 5, cefr: 'C2', label: '进阶' },
];

const languageNames = { en: '英语', es: '西班牙语', fr: '法语', de: '德语' };
const wordRanges: Readonly<Record<string, readonly [number, number]>> = {
  s: [0, 30_000],
  m: [30_000, 100_000],
  l: [100_000, Infinity],
};

const factsOf = ({ author }: SampleBook) => (authorFacts as Partial<Record<string, typeof authorFacts.Aesop>>)[author];
const rootOf = (book: SampleBook) =>
  categories.find(({ children }) => children.some(({ id }) => id === book.category))!;

/** Made up, and the same at every start. */
const readersOf = ({ id }: SampleBook) => ((Number(id) * 7919) % 2311) + 12;

export const authorIdOf = ({ author }: SampleBook) => (author.toLowerCase().match(/[a-z]+/g) ?? []).join('-');
export const coverOf = (book: SampleBook) => (hasCover(book) ? `/api/app/v1/books/${book.id}/cover` : '');

export function languagesOf(books: readonly SampleBook[]): { code: string; name: string }[] {
  return Object.entries(languageNames)
    .filter(([code]) => books.some(({ lang }) => lang === code))
    .map(([code, name]) => ({ code, name }));
}

/** Those with the most books first. */
export function authorsOf(books: readonly SampleBook[]) {
  return [...groupBy(books, authorIdOf)]
    .map(([id, own]) => {
      const { life = '', nationality = '', bio = '' } = factsOf(own[0]!) ?? {};
      return { id, name: own[0]!.authorZh, name_orig: own[0]!.author, life, nationality, bio, works: own.length };
    })
    .sort((a, b) => b.works - a.works);
}

/** The tree of the categories that hold any of the books. */
export function categoriesOf(books: readonly SampleBook[]) {
  const node = (id: string, name: string) => {
    const own = books.filter((book) => book.category === id || rootOf(book).id === id);
    return { id, name, count: own.length, cover_url: own.map(coverOf).find(Boolean) ?? '' };
  };
  return categories
    .map((root) => ({
      ...node(root.id, root.name),
      children: root.children.map(({ id, name }) => node(id, name)).filter(({ count }) => count > 0),
    }))
    .filter(({ count }) => count > 0);
}

/** The books that the local service offers, and what their readers think of them. */
export class Catalog {
  private _added: readonly SampleBook[] = [];
  /** By book and account. */
  private readonly _votes: Record<string, Record<string, string>>;

  constructor(state: ServiceState) {
    this._votes = state.area('ratings', () => ({}));
  }

  get books(): readonly SampleBook[] {
    return [...shortBooks(), ...this._added];
  }

  add(books: readonly SampleBook[]): void {
    this._added = [...this._added, ...books];
  }

  get(id: string): SampleBook | undefined {
    return this.books.find((book) => book.id === id);
  }

  votesFor(book: SampleBook): Record<string, string> {
    return (this._votes[book.id] ??= {});
  }

  /** The books that pass the filters, in the order that "sort" names; the most read first without one. */
  find(filters: Partial<Record<string, string>>): SampleBook[] {
    const { lang, level, category, author, words, sort } = filters;
    const [least, most] = wordRanges[words ?? ''] ?? [0, Infinity];
    return this.books
      .filter(
        (book) =>
          (!lang || lang === 'all' || book.lang === lang) &&
          (!level || book.level === Number(level)) &&
          (!category || book.category === category || rootOf(book).id === category) &&
          (!author || authorIdOf(book) === author) &&
          book.words >= least &&
          book.words < most,
      )
      .sort((a, b) => this._placeOf(a, sort) - this._placeOf(b, sort) || readersOf(b) - readersOf(a));
  }

  ratingOf(book: SampleBook) {
    const readers = readersOf(book);
    const votes = Object.values(this.votesFor(book));
    const countOf = (kind: string, madeUp: number) => madeUp + votes.filter((vote) => vote === kind).length;
    const good = countOf('good', Math.floor(readers / 12));
    const fair = countOf('fair', readers % 13);
    const poor = countOf('poor', readers % 4);
    const count = good + fair + poor;
    // A few votes say little.
    const share = count < 40 ? null : Math.round((good / count) * 1000) / 10;
    const badge = (share ?? 0) >= 96 ? '好评如潮' : '';
    return { count, good_count: good, fair_count: fair, poor_count: poor, recommend_pct: share, badge };
  }

  /** A book as the service's lists carry it. */
  readonly describe = (book: SampleBook) => {
    const root = rootOf(book);
    const { cefr, label } = levels[book.level - 1]!;
    const published = factsOf(book)?.published;
    return {
      id: book.id,
      title: book.title,
      title_zh: book.titleZh,
      author: book.author,
      author_info: { id: authorIdOf(book), name: book.authorZh, name_orig: book.author },
      lang: book.lang,
      level: book.level,
      cefr,
      level_label: label,
      word_count: book.words,
      reading_minutes: Math.ceil(book.words / 150),
      first_published: published !== undefined && published > 0 ? published : null,
      category: { ...root.children.find(({ id }) => id === book.category), parent_id: root.id, parent_name: root.name },
      cover_url: coverOf(book),
      description: book.description,
      status: 'active',
      reader_count: readersOf(book),
      rating: this.ratingOf(book),
    };
  };

  /** Nothing for a book that has left the catalogue. */
  describeById(id: string) {
    const book = this.get(id);
    return book && this.describe(book);
  }

  private _placeOf(book: SampleBook, sort: string | undefined): number {
    if (sort === 'rating') return -(this.ratingOf(book).recommend_pct ?? 0);
    if (sort === 'new') return -Number(book.id);
    if (sort === 'published') return factsOf(book)?.published ?? 9999;
    if (sort === 'level') return book.level;
    return sort === 'words' ? book.words : 0;
  }
}
