/*
 * Reads one recommended work from JSON and refuses it whole when a field doesn't fit. Difficulty,
 * cover and source links have readers of their own. Several fields are checked but not returned,
 * so a bad value in them still fails the item although no caller ever sees it. The last check asks
 * for Simplified Chinese texts, which callers may then rely on.
 */
import { checkedPublicHttps } from '../../common/public_https.ts';
import { check, checkedAddress, checkedString, checkOptionalTime } from '../public/checked_fields.ts';
import { field, type Localizations } from './guide_fields.ts';

/** Levels from 1 to 5; both 0 for a work that nobody has assessed. */
export interface GuideDifficulty {
  readonly min: number;
  readonly max: number;
}

export interface GuideCover {
  readonly imageUrl: string;
  readonly sourceUrl: string;
}

/** One recommended text. */
export interface GuideItem {
  readonly id: string;
  /** Shared by a work's translations and adaptations. */
  readonly workId: string;
  readonly title: string;
  readonly author: string;
  /** "" for an author without a profile. */
  readonly authorId: string;
  readonly language: string;
  readonly originalLanguage: string;
  readonly edition: 'original' | 'translation' | 'adapted' | 'unknown';
  /**
   * The record "zh-hans" is there in each item read below, with a guide and a difficulty note that
   * aren't empty; its title may be.
   */
  readonly localizations: Localizations<'title' | 'guide' | 'difficulty_note'>;
  readonly difficulty: GuideDifficulty;
  /** Ids of categories. */
  readonly tags: readonly string[];
  readonly length: 'unknown' | 'short' | 'medium' | 'long';
  /** 0: not known. */
  readonly wordCount: number;
  readonly popularity: number;
  readonly sort: number;
  /**
   * The reader takes all three; whether an item of that status may stand on a page isn't decided
   * here.
   */
  readonly status: 'candidate' | 'enabled' | 'disabled';
  readonly cover: GuideCover | undefined;
}

export function readGuideItem(value: unknown): GuideItem {
  const json = field.object(value);
  const item = {
    id: field.id(json['id']),
    workId: field.id(json['work_id']),
    title: checkedString(json['title'], 300),
    author: checkedString(json['author'], 240),
    authorId: field.optional(json['author_id'], field.id) ?? '',
    language: field.language(json['language']),
    originalLanguage: field.language(json['original_language']),
    edition: field.choice(json['edition'], ['original', 'translation', 'adapted', 'unknown']),
    localizations: field.localized(json['localizations'], { title: 300, guide: 1000, difficulty_note: 500 }),
    difficulty: readDifficulty(json['difficulty']),
    tags: field.list(json['tags'], 8, field.id),
    length: field.choice(json['length'], ['unknown', 'short', 'medium', 'long']),
    wordCount: field.number(json['word_count'], 0, 10_000_000),
    popularity: field.number(json['popularity'], 0, 100),
    sort: field.number(json['sort'], 0, 10_000),
    status: field.choice(json['status'], ['candidate', 'enabled', 'disabled']),
  };
  // These three calls are made for their errors alone, and their results are dropped. Removing one
  // would let malformed replies through without any change in the types.
  field.choice(json['availability'], ['verified', 'search', 'external', 'unknown']);
  field.list(json['source_links'], 8, checkSourceLink);
  field.urls(json['metadata_sources']);
  const cover = field.optional(json['cover'], readCover);
  // `localized` has lower-cased the tags, so "zh-Hans" in the JSON is found as "zh-hans". It also
  // lets empty texts pass, which is why the next line tests for them: "" is falsy and fails like a
  // missing record.
  const chinese = item.localizations.get('zh-hans');
  check(chinese?.guide && chinese.difficulty_note, '缺少简体中文导读');
  return { ...item, cover };
}

function readDifficulty(value: unknown): GuideDifficulty {
  const json = field.object(value);
  const min = field.number(json['min'], 0, 5);
  const max = field.number(json['max'], 0, 5);
  // From here to the evidence addresses the values are checked and then left out of the result.
  field.choice(json['method'], ['unknown', 'metadata', 'sample', 'reviewed']);
  field.choice(json['confidence'], ['low', 'medium', 'high']);
  checkedString(json['rubric_version'], 80, { empty: true });
  field.urls(json['evidence_urls']);
  // Either both ends are 0, for a work not assessed, or neither is. So 0 to 0 and 2 to 4 pass,
  // while 0 to 3 and 4 to 2 fail.
  check(max >= min && (min === 0) === (max === 0), '难度范围无效');
  return { min, max };
}

/**
 * Gives nothing back: a link either passes or throws. An empty landing address or check time means
 * that there is none, and skips the stricter test of its format.
 */
function checkSourceLink(value: unknown): void {
  const json = field.object(value);
  field.id(json['source_id']);
  checkedString(json['query'], 300, { empty: true });
  const landingUrl = checkedString(json['landing_url'], 2048, { empty: true });
  field.list(json['formats'], 2, (format) => field.choice(format, ['epub', 'txt']));
  const checkedAt = checkedString(json['checked_at'], 40, { empty: true });
  if (landingUrl !== '') checkedPublicHttps(landingUrl);
  if (checkedAt !== '') checkOptionalTime(checkedAt, '来源核验时间无效');
}

function readCover(value: unknown): GuideCover {
  const json = field.object(value);
  const cover = { imageUrl: checkedAddress(json['image_url']), sourceUrl: checkedAddress(json['source_url']) };
  // With both addresses read, any further key shows in the count: a cover that also has `size`
  // comes to 3 and is refused.
  check(Object.keys(json).length === 2, '推荐封面包含未知字段');
  return cover;
}
