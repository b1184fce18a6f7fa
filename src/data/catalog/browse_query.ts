/** What a page of the catalogue is to show. */
export interface BrowseQuery {
  /** As the service sent it: some Chinese titles choose the page, and the pages translate it. */
  readonly title: string;
  readonly lang?: string | undefined;
  readonly level?: number | undefined;
  readonly category?: string | undefined;
  readonly author?: string | undefined;
  readonly sort?: string | undefined;
  readonly collectionId?: string | undefined;
  readonly rankingKey?: string | undefined;
}

export type BrowseTarget = 'rankings' | 'collection' | 'collections' | 'author' | 'authors' | 'categories' | 'books';

/**
 * The order of the checks decides: a ranking key wins over all else, and a given author or
 * category turns its overview page into a narrower one. The title 分类 alone gives `categories`,
 * with a category it gives `books`. Only undefined counts as not given.
 */
export function browseTarget({ title, rankingKey, collectionId, author, category }: BrowseQuery): BrowseTarget {
  if (rankingKey !== undefined || title === '榜单') return 'rankings';
  if (collectionId !== undefined) return 'collection';
  if (title === '书单') return 'collections';
  if (author !== undefined) return 'author';
  if (title === '作者') return 'authors';
  return title === '分类' && category === undefined ? 'categories' : 'books';
}

export type BrowseMode = 'category' | 'level' | 'newBooks' | 'author';

/**
 * An author wins even when the sort is `new`. A level counts only without a category: level 2
 * alone gives `level`, level 2 within a category gives `category`, unless the title is 分级阅读.
 */
export function browseMode({ title, author, sort, level, category }: BrowseQuery): BrowseMode {
  if (author !== undefined) return 'author';
  if (sort === 'new' || title === '新书上架' || title === '新书') return 'newBooks';
  return title === '分级阅读' || (level !== undefined && category === undefined) ? 'level' : 'category';
}
