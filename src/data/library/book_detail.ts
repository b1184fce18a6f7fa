import { clamp } from '../../common/clamp.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { asInt, asObject, objectsOf, readOptionalText, readText, textForm } from '../../common/json_values.ts';
import { BookSummary } from '../catalog/book_summary.ts';

/** The share of a book that must be read before it can be rated. */
export const ratingFrom = 0.3;

/** One catalogue book with all that the service tells about it. */
export class BookDetail {
  readonly book: BookSummary = new BookSummary({});
  readonly downloadUrl: string = '';
  readonly description: string | undefined = undefined;
  readonly gutenbergId: number | undefined = undefined;
  readonly sameAuthor: readonly BookSummary[] = [];
  readonly similar: readonly BookSummary[] = [];
  readonly my: BookMine = new BookMine({});

  constructor(fields: Partial<Omit<BookDetail, 'copyWith'>>) {
    Object.assign(this, fields);
  }

  static fromJson(json: JsonObject): BookDetail {
    return new BookDetail({
      book: BookSummary.fromJson(json),
      downloadUrl: readText(json['download_url']),
      description: readOptionalText(json['description']),
      gutenbergId: json['gutenberg_id'] == null ? undefined : asInt(json['gutenberg_id']),
      sameAuthor: objectsOf(json['same_author']).map(BookSummary.fromJson),
      similar: objectsOf(json['similar']).map(BookSummary.fromJson),
      my: BookMine.fromJson(asObject(json['my']) ?? {}),
    });
  }

  copyWith(changes: { readonly my?: BookMine; readonly book?: BookSummary }): BookDetail {
    return new BookDetail({ ...this, ...changes });
  }
}

/** What the account has to do with a catalogue book. */
export class BookMine {
  readonly onShelf: boolean = false;
  readonly groupId: string | undefined = undefined;
  /** From 0 to 1. */
  readonly progress: number | undefined = undefined;
  readonly finished: boolean = false;
  readonly rating: string | undefined = undefined;
  readonly canRate: boolean = false;

  constructor(fields: Partial<Omit<BookMine, 'copyWith'>>) {
    Object.assign(this, fields);
  }

  static fromJson(json: JsonObject): BookMine {
    return new BookMine({
      onShelf: json['on_shelf'] === true,
      groupId: json['group_id'] == null ? undefined : textForm(json['group_id']),
      progress: readFraction(json['progress']),
      finished: json['finished'] === true,
      rating: readOptionalText(json['rating']),
      canRate: json['can_rate'] === true,
    });
  }

  /** A rating that is given as undefined is cleared. */
  copyWith(changes: Partial<Pick<BookMine, 'onShelf' | 'rating' | 'canRate'>>): BookMine {
    return new BookMine({ ...this, ...changes });
  }
}

/** How far the service knows the account to have read a book. */
export class BookProgress {
  constructor(
    readonly bookId: string,
    readonly cfi: string,
    /** From 0 to 100. */
    readonly percent: number,
  ) {}

  static fromJson(json: JsonObject): BookProgress {
    const value = json['percent'];
    const number = typeof value === 'number' ? value : Number.parseFloat(textForm(value)) || 0;
    // Older clients sent a fraction.
    const percent = number > 0 && number <= 1 ? Number((number * 100).toFixed(4)) : number;
    return new BookProgress(textForm(json['book_id']), readText(json['cfi']), clamp(percent, 0, 100));
  }

  toJson(): JsonObject {
    return { book_id: this.bookId, cfi: this.cfi, percent: this.percent };
  }
}

/** Both a fraction and a percentage, which is what 0 and all above 1 are taken for. */
function readFraction(value: unknown): number | undefined {
  if (typeof value !== 'number') return undefined;
  return value > 0 && value <= 1 ? value : clamp(value / 100, 0, 1);
}
