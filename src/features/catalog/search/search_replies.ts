/*
 * Turns the JSON of the suggest and search replies into typed values for the search's state and
 * rows. Fields are read one by one through the shared readers, so the rest of the search doesn't
 * touch raw JSON.
 */
import { asObject, type JsonObject, objectsOf, readText, textForm } from '../../../common/json_values.ts';
import type { BookSummary } from '../../../data/catalog/book_summary.ts';
import { type DiscoverAuthor, parseAuthors, parseBookList, parseTotal } from '../../../data/catalog/catalog_models.ts';

export interface SearchSuggestItem {
  /** "book", "author" or "category"; any other is a text to search for. */
  readonly type: string;
  readonly id: string;
  readonly text: string;
  readonly sub: string;
  readonly coverUrl: string;
}

/**
 * An item needs an id or a text to stay; with neither, its row would be blank and lead nowhere.
 */
export function parseSuggestItems(json: JsonObject): SearchSuggestItem[] {
  return objectsOf(json['items'])
    .map((item) => ({
      type: readText(item['type']),
      id: textForm(item['id']),
      text: readText(item['text']),
      sub: readText(item['sub']),
      coverUrl: readText(item['cover_url']),
    }))
    .filter(({ id, text }) => id !== '' || text !== '');
}

export interface SearchPageResult {
  readonly books: readonly BookSummary[];
  readonly total: number;
  readonly authors: readonly DiscoverAuthor[];
}

export function parseSearchResult(json: JsonObject): SearchPageResult {
  // The empty object lets a reply without a usable books part be read on as a page without a list,
  // where page['list'] would otherwise throw.
  const page = asObject(json['books']) ?? {};
  const books = parseBookList(page['list']);
  return { books, total: parseTotal(page, books), authors: parseAuthors(json['authors']) };
}
