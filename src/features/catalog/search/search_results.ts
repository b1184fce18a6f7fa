import { LatestLoad } from '../../../common/latest_load.ts';
import { numberedPages, PagedList } from '../../../common/paged_list.ts';
import type { BookSummary } from '../../../data/catalog/book_summary.ts';
import type { HttpCatalogRepository, SearchQuery } from '../../../data/catalog/catalog_repository.ts';
import type { DiscoverAuthor } from '../../../data/catalog/catalog_models.ts';
import { parseSearchResult } from './search_replies.ts';

/** What one query finds with one choice of filters. The next search has its own, so no late reply can mix them. */
export class SearchResults {
  readonly books: PagedList<BookSummary>;
  /** Offered when no book was found. */
  readonly fallback: LatestLoad<readonly BookSummary[]>;
  /** Those of the first page. */
  authors: readonly DiscoverAuthor[] = [];

  constructor(
    catalog: Pick<HttpCatalogRepository, 'search'>,
    query: Omit<SearchQuery, 'page'>,
    loadFallback: () => Promise<readonly BookSummary[]>,
    onChange: () => void,
  ) {
    this.books = new PagedList(({ id }) => id, onChange);
    this.fallback = new LatestLoad(onChange);
    const pages = numberedPages(async (page) => {
      const { books, total, authors } = parseSearchResult(await catalog.search({ ...query, page }));
      if (page === 1) this.authors = authors;
      return { items: books, total };
    });
    void this.books.loadFirst(pages).then((outcome) => {
      if (outcome === 'loaded' && this.books.items.length === 0) void this.fallback.load(loadFallback);
    });
  }

  dispose(): void {
    this.books.dispose();
    this.fallback.dispose();
  }
}
