/*
 * Turns the service's JSON for the reading guide into typed lists, and refuses the whole of it
 * when one part does not fit. The lists are first read one by one; only then are the items held
 * against the languages, categories and authors they name, since those must be known by then.
 */
import type { JsonObject } from '../../common/json_values.ts';
import { areDistinct, check, checkedString, checkOptionalTime } from '../public/checked_fields.ts';
import { type GuideAuthorProfile, readGuideAuthorProfile } from './guide_author_profile.ts';
import { field } from './guide_fields.ts';
import { type GuideItem, readGuideItem } from './guide_item.ts';

export interface GuideCategory {
  readonly id: string;
  /** In Chinese. */
  readonly label: string;
}

/** A publication of the reading guide, or as much of it as one page needs. */
export interface ReadingGuideSnapshot {
  readonly version: bigint;
  readonly items: readonly GuideItem[];
  readonly categories: readonly GuideCategory[];
  readonly authors: ReadonlyMap<string, GuideAuthorProfile>;
  /** Sorted. */
  readonly languages: readonly string[];
}

const badVersion = '阅读推荐版本无效';

export const ReadingGuideSnapshot = {
  fromJson(json: JsonObject): ReadingGuideSnapshot {
    check(json['schema_version'] === 1 && json['locale'] === 'zh-Hans', badVersion);
    const version = checkedString(json['version'], 32);
    // Digits without leading zeros, so a version has one spelling: "0" and "12" pass, "012" does
    // not. It becomes a bigint below because a number is exact only up to 2 ** 53.
    check(/^(0|[1-9][0-9]*)$/.test(version), badVersion);
    checkOptionalTime(json['updated_at'], '阅读推荐发布时间无效');
    const items = field.list(json['items'], 1000, readGuideItem);
    const categories = field.list(json['categories'], 64, readCategory);
    const profiles = field.list(json['authors'] ?? [], 1000, readGuideAuthorProfile);
    const languages =
      'languages' in json
        ? field.list(json['languages'], 1000, field.language)
        : [...new Set(items.map(({ language }) => language))];

    // A repeated id would silently replace the earlier profile here, so the test for duplicates
    // below looks at the list and not at this map.
    const authors = new Map(profiles.map((profile) => [profile.id, profile]));
    const categoryIds = idsOf(categories);
    // An empty `authorId` means that no author is named, and an item without tags passes the last
    // test.
    const belongs = ({ language, status, authorId, tags }: GuideItem) =>
      languages.includes(language) &&
      status === 'enabled' &&
      (authorId === '' || authors.has(authorId)) &&
      tags.every((tag) => categoryIds.includes(tag));
    const distinct = [idsOf(items), categoryIds, idsOf(profiles), languages].every(areDistinct);
    check(distinct && items.every(belongs), '阅读推荐包含重复或失效条目');
    return { version: BigInt(version), items, categories, authors, languages: languages.sort() };
  },
};

function idsOf(records: readonly { readonly id: string }[]): string[] {
  return records.map(({ id }) => id);
}

function readCategory(value: unknown): GuideCategory {
  const json = field.object(value);
  return { id: field.id(json['id']), label: checkedString(field.object(json['labels'])['zh-Hans'], 80) };
}
