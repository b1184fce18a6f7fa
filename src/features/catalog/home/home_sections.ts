/*
 * Turns one section of the service's reply into a typed object, choosing the item parser by
 * `type`. An unknown type gives undefined, so newer sections can be passed over.
 */
import { type JsonObject, readOptionalText, readText } from '../../../common/json_values.ts';
import {
  parseAuthors,
  parseBookList,
  parseCategories,
  parseCollections,
  parseLevelCounts,
  parseRankingPreviews,
} from '../../../data/catalog/catalog_models.ts';

/**
 * Derived from the parser, so a new case there becomes a new member here. `NonNullable` takes away
 * the undefined of unknown types.
 */
export type HomeSection = NonNullable<ReturnType<typeof parseHomeSection>>;

export function parseHomeSection(json: JsonObject) {
  const { type } = json;
  // Without a title the other types get a Chinese default; `recommend` keeps undefined.
  const title = readOptionalText(json['title']);
  switch (type) {
    case 'recommend':
      return { type, title, subtitle: readText(json['subtitle']), items: parseBookList(json['books']) };
    case 'levels':
      return { type, title: title ?? '分级阅读', items: parseLevelCounts(json['levels']) };
    case 'rankings':
      return { type, title: title ?? '榜单', items: parseRankingPreviews(json['rankings']) };
    case 'collections':
      return { type, title: title ?? '编辑书单', items: parseCollections(json['collections']) };
    case 'authors':
      return { type, title: title ?? '热门作者', items: parseAuthors(json['authors']) };
    case 'categories':
      // A reply with ten categories gives the first six.
      return { type, title: title ?? '分类', items: parseCategories(json['categories']).slice(0, 6) };
    default:
      return undefined;
  }
}
