import type { JsonObject } from '../../common/json_values.ts';

/** The handle with which a book is opened. */
export class ShelfBook {
  /** The library's id, such as "imp_…" or "srv_…". */
  readonly id: string = '';
  /** The catalogue's id; none for an imported book. */
  readonly bookId: string | undefined = undefined;
  readonly lang: string = 'en';
  readonly title: string = '';
  readonly author: string = '';
  /** Path of the EPUB under the documents folder; "" when the book isn't on the device. */
  readonly relPath: string = '';
  readonly coverUrl: string = '';
  readonly imported: boolean = false;
  /** Where to open it; "" for its beginning. */
  readonly cfi: string = '';
  readonly fraction: number = 0;
  readonly updatedAt: Date = new Date();

  constructor(fields: Partial<Omit<ShelfBook, 'toJson'>>) {
    Object.assign(this, fields);
  }

  toJson(): JsonObject {
    return {
      id: this.id,
      book_id: this.bookId ?? null,
      lang: this.lang,
      title: this.title,
      author: this.author,
      rel_path: this.relPath,
      cover_url: this.coverUrl,
      imported: this.imported,
      cfi: this.cfi,
      fraction: this.fraction,
      updated_at: this.updatedAt.getTime(),
    };
  }
}
