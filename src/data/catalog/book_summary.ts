/*
 * Turns the service's JSON for one catalogue book into an immutable record, derives the titles and
 * author line shown from it, and writes the record back to JSON. Reading flattens the nested
 * category, rating and author objects into plain fields, and writing builds them again from those
 * fields. Small readers at the end separate a rating that is unknown from one that is zero, and
 * the writer relies on that difference when it decides whether there is a rating to write.
 */
import type { JsonObject } from '../../common/json_values.ts';
import { asInt, asObject, readText, textForm } from '../../common/json_values.ts';

/** One book of the service's catalogue, as its lists show it. */
export class BookSummary {
  /**
   * A text, because the service's ids can have more digits than a number holds exactly.
   */
  readonly id: string = '';
  readonly title: string = '';
  readonly author: string = '';
  readonly titleZh: string = '';
  readonly description: string = '';
  readonly categoryId: string = '';
  readonly categoryName: string = '';
  readonly categoryParentId: string = '';
  readonly categoryParentName: string = '';
  readonly level: number = 0;
  readonly cefr: string = '';
  readonly wordCount: number = 0;
  readonly coverUrl: string = '';
  readonly lang: string = 'en';
  readonly status: string = '';
  readonly readerCount: number = 0;
  readonly ratingCount: number = 0;
  /**
   * The three counts and the recommended share stay undefined when unknown; 0 is a real value and
   * is written back as such.
   */
  readonly goodCount: number | undefined = undefined;
  readonly fairCount: number | undefined = undefined;
  readonly poorCount: number | undefined = undefined;
  /** The share of readers who recommend the book, 0 to 1. */
  readonly recommendRate: number | undefined = undefined;
  readonly ratingBadge: string = '';
  readonly authorId: string = '';
  readonly authorName: string = '';
  /** The author's name in the author's own language. */
  readonly nameOrig: string = '';
  readonly firstPublished: number | undefined = undefined;
  readonly readingMinutes: number = 0;
  readonly levelLabel: string = '';
  readonly badge: string = '';

  constructor(fields: Partial<BookSummaryFields>) {
    // Runs after the field defaults are set, so a key left out of `fields` keeps its default,
    // while a key present with the value undefined replaces it.
    Object.assign(this, fields);
  }

  /**
   * `this: void` lets the function be handed over on its own, to `map` for example. A missing
   * category, rating or author object is read as an empty one, so its fields go through the same
   * readers as any other absent value.
   */
  static fromJson(this: void, json: JsonObject): BookSummary {
    const category = asObject(json['category']) ?? {};
    const rating = asObject(json['rating']) ?? {};
    const author = asObject(json['author_info']) ?? {};
    return new BookSummary({
      id: textForm(json['id']),
      title: readText(json['title']),
      author: readText(json['author']),
      titleZh: readText(json['title_zh']),
      description: readText(json['description']),
      categoryId: textForm(category['id']),
      categoryName: readText(category['name']),
      categoryParentId: textForm(category['parent_id']),
      categoryParentName: readText(category['parent_name']),
      level: asInt(json['level']),
      cefr: readText(json['cefr']),
      wordCount: asInt(json['word_count']),
      coverUrl: readText(json['cover_url']),
      lang: readText(json['lang'] ?? 'en')
        .trim()
        .toLowerCase(),
      status: readText(json['status']),
      readerCount: asInt(json['reader_count']),
      ratingCount: asInt(rating['count']),
      goodCount: readCount(rating['good_count']),
      fairCount: readCount(rating['fair_count']),
      poorCount: readCount(rating['poor_count']),
      recommendRate: readShare(rating['recommend_pct']),
      ratingBadge: readText(rating['badge']),
      authorId: textForm(author['id']),
      authorName: readText(author['name']),
      nameOrig: readText(author['name_orig']),
      firstPublished: json['first_published'] == null ? undefined : asInt(json['first_published']),
      readingMinutes: asInt(json['reading_minutes']),
      levelLabel: readText(json['level_label']),
      badge: readText(json['badge']),
    });
  }

  get displayTitle(): string {
    return this.titleZh !== '' ? this.titleZh : this.title;
  }

  /**
   * A blank title falls back to `displayTitle`, so a book known only by its Chinese title still
   * has one here.
   */
  get originalTitle(): string {
    return this.title.trim() !== '' ? this.title : this.displayTitle;
  }

  /** The Chinese title of a book that isn't Chinese, where it says something new. */
  get translatedTitleZh(): string | undefined {
    const title = this.titleZh.trim();
    // Keeps only the primary part of the language tag: `zh-CN` and `zh_Hant` both become `zh`.
    const language = this.lang.trim().toLowerCase().split(/[-_]/)[0];
    // When `title` is blank, `originalTitle` is the Chinese title itself, so the comparison gives
    // undefined and the same title isn't offered twice.
    return language === 'zh' || title === '' || title === this.originalTitle.trim() ? undefined : title;
  }

  get authorLine(): string {
    const name = this.authorName.trim();
    // `author` steps in only when `nameOrig` is blank. The two names are joined only if both exist
    // and differ; otherwise the one that exists is given, or an empty text.
    const original = this.nameOrig.trim() || this.author.trim();
    return name !== '' && original !== '' && name !== original ? `${name} ${original}` : name || original;
  }
}

/**
 * Lists the getters without setters. `Object.assign` in the constructor would throw on such a key,
 * so a new getter has to be added here too.
 */
type Derived = 'displayTitle' | 'originalTitle' | 'translatedTitleZh' | 'authorLine';
export type BookSummaryFields = Omit<BookSummary, Derived>;

/** Writes a summary back into the keys from which it is read. */
export function bookSummaryToJson(book: BookSummary): JsonObject {
  const { ratingCount, goodCount, fairCount, poorCount, recommendRate } = book;
  // Compared with undefined rather than tested for truth: a book with `recommendRate` 0 and no
  // count still gets its rating written.
  const rated =
    ratingCount > 0 || [goodCount, fairCount, poorCount, recommendRate].some((value) => value !== undefined);
  return dropAbsent({
    id: book.id,
    title: book.title,
    author: book.author,
    cefr: book.cefr,
    cover_url: book.coverUrl,
    status: book.status,
    lang: book.lang,
    level: book.level,
    word_count: book.wordCount,
    title_zh: book.titleZh || undefined,
    description: book.description || undefined,
    category:
      book.categoryId || book.categoryName
        ? {
            id: book.categoryId,
            name: book.categoryName,
            parent_id: book.categoryParentId,
            parent_name: book.categoryParentName,
          }
        : undefined,
    reader_count: book.readerCount > 0 ? book.readerCount : undefined,
    rating: rated
      ? dropAbsent({
          count: ratingCount,
          good_count: goodCount,
          fair_count: fairCount,
          poor_count: poorCount,
          recommend_pct: recommendRate === undefined ? undefined : recommendRate * 100,
          badge: book.ratingBadge || undefined,
        })
      : undefined,
    author_info:
      book.authorId || book.authorName
        ? { id: book.authorId, name: book.authorName, name_orig: book.nameOrig }
        : undefined,
    first_published: book.firstPublished,
    reading_minutes: book.readingMinutes > 0 ? book.readingMinutes : undefined,
    level_label: book.levelLabel || undefined,
    badge: book.badge || undefined,
  });
}

/**
 * Drops undefined only; null, 0 and empty texts stay. It doesn't look into nested objects, which
 * is why the rating passes through it separately.
 */
function dropAbsent(json: JsonObject): JsonObject {
  return Object.fromEntries(Object.entries(json).filter(([, value]) => value !== undefined));
}

/**
 * Takes whole numbers and their text form: 12 and " 12 " both give 12, while -1, 2.5 and "many"
 * give undefined.
 */
function readCount(value: unknown): number | undefined {
  const isInteger = Number.isInteger(value) || (typeof value === 'string' && /^[+-]?\d+$/.test(value.trim()));
  return isInteger && Number(value) >= 0 ? Number(value) : undefined;
}

/**
 * Percent to share, 90 to 0.9; the writer multiplies by 100 again. A percentage sent as text
 * counts as unknown.
 */
function readShare(percent: unknown): number | undefined {
  return typeof percent === 'number' && percent >= 0 ? percent / 100 : undefined;
}
