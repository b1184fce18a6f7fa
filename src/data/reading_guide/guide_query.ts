import { decodeJson } from '../../common/json_values.ts';

/** What a list of the reading guide asks for. An empty text is a filter that is off. */
export interface ReadingGuideBrowseQuery {
  readonly view: 'home' | 'books' | 'authors' | 'categories';
  readonly language?: string;
  readonly level?: number | undefined;
  readonly category?: string;
  readonly length?: string;
  readonly authorId?: string;
  /** A name, for an author without an id. */
  readonly author?: string;
  readonly query?: string;
  readonly locale: string;
  readonly sort: string;
  readonly limit: number;
}

/** Keep their order: stored pages are found by the text of these parameters. */
export function queryParameters(query: ReadingGuideBrowseQuery): Record<string, string> {
  const { view, language, level, category, length, authorId, author, locale, sort, limit } = query;
  const by = authorId ? { author_id: authorId } : { author };
  const all = { view, language, level, category, length, ...by, q: query.query?.trim(), locale, sort, limit };
  return Object.fromEntries(Object.entries(all).flatMap(([name, value]) => (value ? [[name, String(value)]] : [])));
}

export function pageKey(query: ReadingGuideBrowseQuery, cursor?: string): string {
  return JSON.stringify([queryParameters(query), cursor ?? null]);
}

/**
 * A page's key without locale and size. Pages that agree in it can stand in for each other,
 * since each work carries its texts in several languages.
 */
export function filterKey(key: string): string {
  return JSON.stringify(decodeJson(key), (name, value) => (name === 'locale' || name === 'limit' ? undefined : value));
}
