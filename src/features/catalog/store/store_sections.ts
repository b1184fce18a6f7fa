/*
 * Turns a served JSON section into a typed one, or into undefined when its type is unknown.
 * StoreSection is inferred from these returns, so a case added here widens the union that the
 * views switch over.
 */
import { type JsonObject, readOptionalText, textForm } from '../../../common/json_values.ts';
import type { BrowseQuery } from '../../../data/catalog/browse_query.ts';
import {
  parseBookList,
  parseCategories,
  parseCollections,
  parseRankedBooks,
  parseRankingPreviews,
  type SearchRankedBook,
} from '../../../data/catalog/catalog_models.ts';

export type StoreSection = NonNullable<ReturnType<typeof parseStoreSection>>;

/** Sections that show the beginning of a ranking, with its key. */
const rankingKeys = new Map([
  ['rating_rankings', 'rating'],
  ['short_books', 'short'],
]);

export function parseStoreSection(json: JsonObject) {
  const { type } = json;
  const title = readOptionalText(json['title']);
  switch (type) {
    case 'ranking': {
      // A missing key counts as "rankings" and leads to "hot". "rating_rankings" becomes "rating"
      // through the map, and a key that the map lacks, such as "classic", serves as the ranking
      // key itself.
      const key = textForm(json['key'] ?? 'rankings');
      const rankingKey = key === 'rankings' ? 'hot' : (rankingKeys.get(key) ?? key);
      return { type, title: title ?? '热读榜', key, rankingKey, items: parseRankedFrom(json) };
    }
    case 'collection_feature':
      return { type, title: title ?? '精选书单', items: parseCollections(json['collections']) };
    case 'book_row': {
      const key = textForm(json['key']);
      // Only new_books has a fixed title and a sort. For short_books the map gives "short"; for
      // classics it gives undefined.
      const more: BrowseQuery =
        key === 'new_books'
          ? { title: '新书上架', sort: 'new' }
          : { title: title ?? '', rankingKey: rankingKeys.get(key) };
      return { type, title: title ?? '', key, more, items: parseBookList(json['books']) };
    }
    case 'category_grid':
      return { type, title: title ?? '全部分类', items: parseCategories(json['categories']) };
    default:
      return undefined;
  }
}

/** A section holds ranked books, whole rankings, or plain books in their order. */
function parseRankedFrom({ rankings, books }: JsonObject): readonly SearchRankedBook[] {
  // The richest form is tried first. Of several whole rankings only the first one's books are
  // used. The last step reads books only when rankings is null or absent.
  const ranked = parseRankedBooks(rankings);
  if (ranked.length > 0) return ranked;
  const first = parseRankingPreviews(rankings)[0]?.books ?? [];
  if (first.length > 0) return first;
  return parseBookList(rankings ?? books).map((book, i) => ({ rank: i + 1, book, metric: '' }));
}
