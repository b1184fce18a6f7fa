import { parseIsoTime } from '../../common/format/iso_time.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { readText, textForm } from '../../common/json_values.ts';

/** A marked position in a book. */
export class Bookmark {
  constructor(
    readonly id: string,
    readonly cfi: string,
    readonly label: string,
    readonly createdAt: Date,
    readonly bookId: string,
  ) {}

  static fromJson(this: void, json: JsonObject): Bookmark {
    const createdAt = parseIsoTime(readText(json['created_at'])) ?? new Date(0);
    return new Bookmark(
      readText(json['id']),
      readText(json['cfi']),
      readText(json['label']),
      createdAt,
      textForm(json['book_id']),
    );
  }

  toJson(): JsonObject {
    const { id, cfi, label, createdAt, bookId } = this;
    return { id, cfi, label, created_at: createdAt.toISOString(), ...(bookId !== '' && { book_id: bookId }) };
  }
}

/** The bookmarks of a book, wherever they are kept. */
export interface BookmarkStore {
  list(bookKey: string): Promise<readonly Bookmark[]>;
  /** None when the position is marked already, or no position. */
  add(bookKey: string, cfi: string, label: string): Promise<Bookmark | undefined>;
  /** Tells whether there was one. */
  remove(bookKey: string, id: string): Promise<boolean>;
}
