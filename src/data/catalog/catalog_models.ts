/*
 * Turns the catalogue's untyped JSON into the types that the pages use. A list parser takes an
 * unknown value, keeps the elements that are objects, maps each one and then drops those without
 * the id or key they need. Fields go through the shared readers, so a missing one becomes an empty
 * text or zero. Ids are turned into text, whatever they came as. Paging numbers fall back on what
 * the caller knows.
 */
import type { JsonObject } from '../../common/json_values.ts';
import { asInt, asObject, objectsOf, readOptionalText, readText, textForm } from '../../common/json_values.ts';
import { BookSummary } from './book_summary.ts';
import { type DiscoverLevel, discoverLevelByValue } from './discover_level.ts';

// The parsers leave out what they can't use; only a text of another kind makes a whole reply unreadable.

export interface DiscoverLang {
  readonly code: string;
  readonly name: string;
}

/** Offered until the service has named its own. */
export const defaultLanguages: readonly DiscoverLang[] = [
  { code: 'en', name: '英语' },
  { code: 'es', name: '西班牙语' },
  { code: 'fr', name: '法语' },
  { code: 'de', name: '德语' },
];

/**
 * A code that isn't among the defaults names itself: "fr" gives 法语, "ja" stays "ja".
 */
function discoverLangName(code: string): string {
  return defaultLanguages.find((language) => language.code === code)?.name ?? code;
}

export function parseLanguages(value: unknown): DiscoverLang[] {
  return objectsOf(value)
    .map((json) => {
      const code = textForm(json['code']);
      // The service's own name wins over the built-in one. Entries without a code go in the filter
      // below, since nothing could be asked for by them.
      return { code, name: readOptionalText(json['name']) ?? discoverLangName(code) };
    })
    .filter(({ code }) => code !== '');
}

export class DiscoverAuthor {
  private constructor(
    readonly id: string,
    readonly name: string,
    /** In the author's own language. */
    readonly nameOrig: string,
    readonly life: string,
    readonly nationality: string,
    readonly bio: string,
    readonly works: number,
  ) {}

  /**
   * `this: void` allows the bare function to be passed to `map`, as `parseAuthors` does; it must
   * therefore not use `this`.
   */
  static fromJson(this: void, json: JsonObject): DiscoverAuthor {
    return new DiscoverAuthor(
      textForm(json['id']),
      readText(json['name']),
      readText(json['name_orig']),
      readText(json['life']),
      readText(json['nationality']),
      readText(json['bio']),
      asInt(json['works']),
    );
  }

  get originalName(): string {
    // A name of blanks counts as missing, but one that is used keeps its spaces.
    return this.nameOrig.trim() !== '' ? this.nameOrig : this.name;
  }

  get lifeLine(): string {
    // Filtering first avoids a dangling separator when just one of the two is known.
    return [this.life, this.nationality].filter(Boolean).join(' · ');
  }
}

export function parseAuthors(value: unknown): DiscoverAuthor[] {
  return objectsOf(value).map(DiscoverAuthor.fromJson).filter(hasId);
}

/** A list of books that the editors have put together. */
export interface DiscoverCollection {
  readonly id: string;
  readonly title: string;
  readonly description: string;
  readonly count: number;
  readonly covers: readonly string[];
}

/**
 * `name` steps in when `title` is null or absent; an empty `title` stays empty. Covers become
 * texts and empty ones are dropped: ['u', '', 3] gives ['u', '3'].
 */
export function parseCollection(json: JsonObject): DiscoverCollection {
  return {
    id: textForm(json['id']),
    title: readText(json['title'] ?? json['name']),
    description: readText(json['description']),
    count: asInt(json['count']),
    covers: Array.isArray(json['covers']) ? json['covers'].map(textForm).filter(Boolean) : [],
  };
}

export function parseCollections(value: unknown): DiscoverCollection[] {
  return objectsOf(value).map(parseCollection).filter(hasId);
}

export interface CollectionBook {
  readonly book: BookSummary;
  readonly note: string;
}

/**
 * Each row is parsed as a list of one, which gives one book or none. `flatMap` thus drops a note
 * along with its unusable book.
 */
export function parseCollectionBooks(value: unknown): CollectionBook[] {
  return objectsOf(value).flatMap((json) =>
    parseBookList([json]).map((book) => ({ book, note: readText(json['note']) })),
  );
}

export interface DiscoverCategory {
  readonly id: string;
  readonly name: string;
  readonly count: number;
  readonly coverUrl: string;
  readonly children: readonly DiscoverCategory[];
}

/**
 * Calls itself for the children, to whatever depth the reply has. Children are kept even with an
 * empty id, as `parseCategories` filters the top level alone.
 */
function parseCategory(json: JsonObject): DiscoverCategory {
  return {
    id: textForm(json['id']),
    name: readText(json['name']),
    count: asInt(json['count']),
    coverUrl: readText(json['cover_url']),
    children: objectsOf(json['children']).map(parseCategory),
  };
}

export function parseCategories(value: unknown): DiscoverCategory[] {
  return objectsOf(value).map(parseCategory).filter(hasId);
}

/** An element is a book, or carries one under "book". */
export function parseBookList(value: unknown): BookSummary[] {
  // An object under "book" wins even if it is empty: { id: 1, book: {} } is read from the empty
  // object and dropped for want of an id.
  return objectsOf(value)
    .map((json) => BookSummary.fromJson(asObject(json['book']) ?? json))
    .filter(hasId);
}

/** How many there are in all; a reply that doesn't say has no further page. */
export function parseTotal(json: JsonObject, items: readonly unknown[]): number {
  // A total sent as text doesn't count as given. `items` should be the rows already parsed, so
  // that dropped ones aren't counted.
  return typeof json['total'] === 'number' ? Math.trunc(json['total']) : items.length;
}

/**
 * `asked` is the page the caller requested, taken when the reply names none.
 */
export function parsePageNumber(json: JsonObject, asked: number): number {
  return typeof json['page'] === 'number' ? Math.trunc(json['page']) : asked;
}

export interface BooksPage {
  readonly list: readonly BookSummary[];
  readonly total: number;
  readonly page: number;
  /** Those of the whole result. */
  readonly languages: readonly DiscoverLang[];
}

/**
 * `items` is read when `list` is null or absent, not when it is something other than an array.
 * Without facets the languages are empty, and a reply without a page number counts as page 1.
 */
export function parseBooksPage(json: JsonObject): BooksPage {
  const list = parseBookList(json['list'] ?? json['items']);
  const languages = parseLanguages(asObject(json['facets'])?.['langs']);
  return { list, total: parseTotal(json, list), page: parsePageNumber(json, 1), languages };
}

export interface SearchRankedBook {
  readonly rank: number;
  readonly book: BookSummary;
  readonly metric: string;
}

/** Ranks that the service leaves out count on from the `rowsBefore` of earlier pages. */
export function parseRankedBooks(value: unknown, rowsBefore = 0): SearchRankedBook[] {
  // Unlike `parseBookList`, this needs the book under "book"; a bare book ends up without an id
  // and goes. Numbering happens after that filter, so gaps don't show. With `rowsBefore` 20 the
  // second remaining row gets 22, even if the first brought a rank of its own.
  return objectsOf(value)
    .map((json) => ({ json, book: BookSummary.fromJson(asObject(json['book']) ?? {}) }))
    .filter(({ book }) => hasId(book))
    .map(({ json, book }, i) => ({
      rank: typeof json['rank'] === 'number' ? Math.trunc(json['rank']) : rowsBefore + i + 1,
      book,
      metric: readText(json['metric']),
    }));
}

export interface DiscoverRankingMeta {
  readonly key: string;
  readonly title: string;
  readonly subtitle: string;
}

export function parseRankingMetas(value: unknown): DiscoverRankingMeta[] {
  // The key is what a ranking is fetched by, so a row without one is dropped, while an empty title
  // is let through.
  return objectsOf(value)
    .map((json) => ({ ...parseKeyAndTitle(json), subtitle: readText(json['subtitle']) }))
    .filter(({ key }) => key !== '');
}

export interface DiscoverRankingPreview {
  readonly key: string;
  readonly title: string;
  readonly books: readonly SearchRankedBook[];
}

/**
 * A preview is worth keeping for either reason: books to show, or a key to open the ranking with.
 * It goes when it has neither.
 */
export function parseRankingPreviews(value: unknown): DiscoverRankingPreview[] {
  return objectsOf(value)
    .map((json) => ({ ...parseKeyAndTitle(json), books: parseRankedBooks(json['books'] ?? json['rankings']) }))
    .filter(({ key, books }) => key !== '' || books.length > 0);
}

export interface DiscoverStoreEntry {
  readonly key: string;
  readonly title: string;
}

export function parseStoreEntries(value: unknown): DiscoverStoreEntry[] {
  return objectsOf(value)
    .map(parseKeyAndTitle)
    .filter(({ key }) => key !== '');
}

export interface LevelCount extends DiscoverLevel {
  readonly count: number;
}

/**
 * The level may come as text: '2' counts as 2, while 'x' falls below 1 and is dropped. A level
 * unknown to the table, such as 7, stays with whatever code and label the reply gives. The count
 * must be a real number, or it becomes 0.
 */
export function parseLevelCounts(value: unknown): LevelCount[] {
  return objectsOf(value)
    .filter((json) => asInt(json['level']) >= 1)
    .map((json) => {
      const level = asInt(json['level']);
      const known = discoverLevelByValue(level);
      return {
        level,
        cefr: readText(json['cefr'] ?? known?.cefr),
        label: readText(json['label'] ?? known?.label),
        count: typeof json['count'] === 'number' ? Math.trunc(json['count']) : 0,
      };
    });
}

/**
 * Trimming comes before the filter, so that a keyword of blanks is dropped too. A number such as
 * 1984 becomes text; an element that isn't an object is skipped.
 */
export function parseHotKeywords(json: JsonObject): string[] {
  return objectsOf(json['keywords'])
    .map((keyword) => textForm(keyword['text']).trim())
    .filter(Boolean);
}

function parseKeyAndTitle(json: JsonObject): { key: string; title: string } {
  return { key: textForm(json['key']), title: readText(json['title']) };
}

/**
 * Works on parsed rows, where a missing id has already become the empty text.
 */
function hasId({ id }: { readonly id: string }): boolean {
  return id !== '';
}
