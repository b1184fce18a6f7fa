import type { JsonObject } from '../../common/json_values.ts';
import { asObject, readNumber, readText } from '../../common/json_values.ts';
import { BookSummary, bookSummaryToJson } from '../catalog/book_summary.ts';
import { parseTime } from './library_models.ts';

interface ReadingFields {
  readonly cfi: string;
  /** From 0 to 1. */
  readonly fraction: number;
  readonly updatedAt: Date | undefined;
  /** The service doesn't have this position yet. */
  readonly progressPending: boolean;
  readonly lastOpenedAt: Date | undefined;
  readonly finishedAt: Date | undefined;
  /** The service doesn't know yet whether the book is finished. */
  readonly finishedPending: boolean;
  readonly summary: BookSummary;
}

/** How far one account has read a catalogue book. */
export class ReadingCacheEntry implements ReadingFields {
  readonly cfi: string = '';
  readonly fraction: number = 0;
  readonly updatedAt: Date | undefined = undefined;
  readonly progressPending: boolean = false;
  readonly lastOpenedAt: Date | undefined = undefined;
  readonly finishedAt: Date | undefined = undefined;
  readonly finishedPending: boolean = false;
  readonly summary: BookSummary;

  constructor(
    /** The catalogue's id of the book. */
    readonly id: string,
    fields: Partial<ReadingFields> = {},
  ) {
    this.summary = placeholderSummary(id);
    Object.assign(this, fields);
  }

  static fromJson(id: string, json: JsonObject): ReadingCacheEntry {
    return new ReadingCacheEntry(id, {
      cfi: readText(json['cfi']),
      fraction: readNumber(json['fraction']),
      updatedAt: parseTime(json['updatedAt']),
      progressPending: json['progressPending'] === true,
      lastOpenedAt: parseTime(json['lastOpenedAt']),
      finishedAt: parseTime(json['finishedAt']),
      finishedPending: json['finishedPending'] === true,
      summary: BookSummary.fromJson(asObject(json['summary']) ?? { id }),
    });
  }

  /** A field that is given as undefined is cleared. */
  copyWith(changes: Partial<ReadingFields>): ReadingCacheEntry {
    return new ReadingCacheEntry(this.id, { ...this, ...changes });
  }

  toJson(): JsonObject {
    return {
      cfi: this.cfi,
      fraction: this.fraction,
      updatedAt: this.updatedAt?.toISOString() ?? null,
      ...(this.progressPending && { progressPending: true }),
      lastOpenedAt: this.lastOpenedAt?.toISOString() ?? null,
      finishedAt: this.finishedAt?.toISOString() ?? null,
      finishedPending: this.finishedPending,
      summary: bookSummaryToJson(this.summary),
    };
  }
}

/** Stands for a book of which only the id is known. */
function placeholderSummary(id: string): BookSummary {
  return new BookSummary({ id, status: 'active' });
}
