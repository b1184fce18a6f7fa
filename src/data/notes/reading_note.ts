import { parseIsoTime } from '../../common/format/iso_time.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { textForm } from '../../common/json_values.ts';

/** What a reader wrote about a passage. */
export class ReadingNote {
  readonly id: string = '';
  readonly bookId: string = '';
  readonly cfi: string = '';
  /** The passage exactly as it was selected. */
  readonly quote: string = '';
  readonly body: string = '';
  readonly createdAt: Date = new Date(0);

  constructor(fields: Partial<Omit<ReadingNote, 'copyWith' | 'toJson'>>) {
    Object.assign(this, fields);
  }

  static fromJson(this: void, json: JsonObject): ReadingNote {
    return new ReadingNote({
      id: textForm(json['id']),
      bookId: textForm(json['book_id']),
      cfi: textForm(json['cfi']),
      quote: textForm(json['quote']),
      body: textForm(json['body']),
      createdAt: parseIsoTime(textForm(json['created_at'])) ?? new Date(0),
    });
  }

  copyWith(changes: ConstructorParameters<typeof ReadingNote>[0]): ReadingNote {
    return new ReadingNote({ ...this, ...changes });
  }

  toJson(): JsonObject {
    const { id, bookId, cfi, quote, body, createdAt } = this;
    return { id, book_id: bookId, cfi, quote, body, created_at: createdAt.toISOString() };
  }
}
