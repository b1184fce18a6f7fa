/*
 * Reads one page of a browse list from JSON: first the snapshot of the publication, then the rows,
 * counts and covers that refer to it. `fromJson` checks a page by itself, which is enough for
 * pages restored from the device. `fromReply` goes on to hold the page against the query and the
 * cursor that were sent. A failed check throws, so no partial page comes out.
 */
import type { JsonObject } from '../../common/json_values.ts';
import { checkedPublicHttps } from '../../common/public_https.ts';
import { check, checkedString } from '../public/checked_fields.ts';
import type { GuideAuthorProfile } from './guide_author_profile.ts';
import { field } from './guide_fields.ts';
import type { ReadingGuideBrowseQuery } from './guide_query.ts';
import { ReadingGuideSnapshot } from './reading_guide_snapshot.ts';

/** One row of a list of authors. */
export interface GuideAuthor {
  readonly key: string;
  readonly name: string;
  readonly itemCount: number;
  readonly popularity: number;
  /**
   * Undefined when the row carries no author id.
   */
  readonly profile: GuideAuthorProfile | undefined;
}

/** The work that stands for a category. */
export interface GuideCategoryCover {
  readonly workId: string;
  readonly title: string;
  readonly author: string;
  /** May be empty. */
  readonly imageUrl: string;
}

export interface ReadingGuideBrowsePage {
  /** Its items are the works of this page. */
  readonly publication: ReadingGuideSnapshot;
  /** Over all pages: works, or authors or categories in those views. */
  readonly total: number;
  /**
   * Undefined on the last page.
   */
  readonly nextCursor: string | undefined;
  readonly authorRows: readonly GuideAuthor[];
  readonly categoryCounts: ReadonlyMap<string, number>;
  readonly levelCounts: ReadonlyMap<number, number>;
  readonly categoryCovers: ReadonlyMap<string, GuideCategoryCover>;
}

const badPage = '推荐分页格式无效';

export const ReadingGuideBrowsePage = {
  fromJson(json: JsonObject): ReadingGuideBrowsePage {
    const publication = ReadingGuideSnapshot.fromJson(json);
    const total = readCount(json['total']);
    // The snapshot has to be read before this, since each row looks up its author's profile in it.
    const authorRows = field.list(json['author_rows'] ?? [], 60, (row) => readAuthorRow(row, publication));
    // A missing or null object counts as empty, so these counts and covers are optional.
    const entriesOf = (name: string) => Object.entries(field.object(json[name] ?? {}));
    const categoryCounts = entriesOf('category_counts');
    const levelCounts = entriesOf('level_counts');
    const categoryCovers = entriesOf('category_covers');
    // The two `in` tests ask for the key and not for a value: a null cursor marks the last page,
    // while a reply without the key is refused. Counts and covers may name only categories of this
    // publication, and levels from 1 to 5.
    check(
      publication.items.length <= Math.min(60, total) &&
        'languages' in json &&
        'next_cursor' in json &&
        [...categoryCounts, ...categoryCovers].every(([key]) => publication.categories.some(({ id }) => id === key)) &&
        levelCounts.every(([level]) => /^[1-5]$/.test(level)),
      badPage,
    );
    return {
      publication,
      total,
      authorRows,
      nextCursor: field.optional(json['next_cursor'], (cursor) => checkedString(cursor, 2048)),
      categoryCounts: new Map(categoryCounts.map(([id, count]) => [id, readCount(count)])),
      levelCounts: new Map(levelCounts.map(([level, count]) => [Number(level), readCount(count)])),
      categoryCovers: new Map(categoryCovers.map(([id, cover]) => [id, readCategoryCover(cover)])),
    };
  },

  /** A page that must also fit what was asked for; one that doesn't could keep a list loading for ever. */
  fromReply(json: JsonObject, query: ReadingGuideBrowseQuery, cursor: string | undefined): ReadingGuideBrowsePage {
    const page = ReadingGuideBrowsePage.fromJson(json);
    const { total, nextCursor } = page;
    const count = (query.view === 'authors' ? page.authorRows : page.publication.items).length;
    // A next cursor is believed only if it differs from the one sent and the page holds something,
    // but less than the total. Six works of a total of 6 with a next cursor are refused; six of 7
    // pass.
    const goesOn = nextCursor !== cursor && count >= 1 && count < total;
    check(count <= Math.min(query.limit, total) && (nextCursor === undefined || goesOn), badPage);
    return page;
  },
};

function readCount(value: unknown): number {
  return field.number(value, 0, 1000);
}

function readAuthorRow(value: unknown, { authors }: ReadingGuideSnapshot): GuideAuthor {
  const json = field.object(value);
  const id = field.optional(json['author_id'], field.id);
  // An id without a profile in the snapshot fails the page; it isn't shown as an author without
  // one.
  check(id === undefined || authors.has(id), '作者分页缺少资料');
  return {
    profile: id === undefined ? undefined : authors.get(id),
    key: checkedString(json['key'], 256),
    name: checkedString(json['name'], 240),
    itemCount: field.number(json['item_count'], 1, 1000),
    popularity: field.number(json['popularity'], 0, 100),
  };
}

function readCategoryCover(value: unknown): GuideCategoryCover {
  const json = field.object(value);
  const imageUrl = checkedString(json['image_url'] ?? '', 2048, { empty: true });
  // An empty or missing address means a cover without a picture and skips this check.
  if (imageUrl !== '') checkedPublicHttps(imageUrl);
  return {
    imageUrl,
    workId: field.id(json['work_id']),
    title: checkedString(json['title'], 300),
    author: checkedString(json['author'], 240),
  };
}
