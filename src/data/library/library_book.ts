import type { BookSummary } from '../catalog/book_summary.ts';
import type { ShelfItemModel } from './library_models.ts';
import type { LocalShelfEntry } from './local_shelf_entry.ts';
import type { ReadingCacheEntry } from './reading_cache_entry.ts';
import { ShelfBook } from './shelf_book.ts';

type Derived = 'downloaded' | 'progress' | 'displayTitle' | 'originalTitle' | 'statusLabel' | 'toShelfBook';

/** One book of the library as the screens see it, wherever it comes from. */
export class LibraryBook {
  /** "srv_" and the catalogue's id, or an imported book's own id. */
  readonly id: string = '';
  /** The catalogue's id; none for an imported book. */
  readonly bookId: string | undefined = undefined;
  readonly title: string = '';
  readonly author: string = '';
  readonly lang: string = 'en';
  readonly coverUrl: string = '';
  readonly level: number = 0;
  readonly cefr: string = '';
  readonly wordCount: number = 0;
  readonly titleZh: string = '';
  readonly description: string = '';
  readonly category: string = '';
  readonly ratingBadge: string = '';
  readonly imported: boolean = false;
  /** Path of the EPUB under the documents folder; "" when the book isn't on the device. */
  readonly relPath: string = '';
  readonly onShelf: boolean = false;
  readonly groupId: string | undefined = undefined;
  readonly pinnedAt: Date | undefined = undefined;
  readonly addedAt: Date | undefined = undefined;
  readonly lastOpenedAt: Date | undefined = undefined;
  readonly cfi: string = '';
  /** Where the place lies in the book, from 0 to 1. */
  readonly fraction: number = 0;
  readonly finishedAt: Date | undefined = undefined;

  constructor(fields: Partial<Omit<LibraryBook, Derived>>) {
    Object.assign(this, fields);
  }

  /** `groupId` names the book's group where that still exists. */
  static imported(entry: LocalShelfEntry, groupId: string | undefined): LibraryBook {
    return new LibraryBook({
      ...entry,
      groupId,
      titleZh: entry.title,
      category: '本地导入',
      imported: true,
      onShelf: true,
    });
  }

  /** A book of the catalogue, as far as the shelf, the device and its reader know it. */
  static catalog(
    bookId: string,
    relPath: string,
    item: ShelfItemModel | undefined,
    reading: ReadingCacheEntry | undefined,
  ): LibraryBook {
    const summary = item?.book ?? reading?.summary;
    return new LibraryBook({
      ...(summary && detailsOf(summary)),
      id: `srv_${bookId}`,
      bookId,
      relPath,
      onShelf: item !== undefined,
      groupId: item?.groupId,
      pinnedAt: item?.pinnedAt,
      addedAt: item?.addedAt,
      lastOpenedAt: reading?.lastOpenedAt ?? reading?.updatedAt,
      cfi: reading?.cfi ?? '',
      fraction: reading?.fraction ?? 0,
      finishedAt: reading?.finishedAt,
    });
  }

  /** The book's file is on the device. */
  get downloaded(): boolean {
    return this.relPath !== '';
  }

  /** How much has been read. A place is where its page begins: that of a short book's last page lies well before 1. */
  get progress(): number {
    return this.finishedAt ? 1 : this.fraction;
  }

  get displayTitle(): string {
    return this.titleZh !== '' ? this.titleZh : this.title;
  }

  get originalTitle(): string {
    return this.title.trim() !== '' ? this.title : this.displayTitle;
  }

  /** In Chinese only. */
  get statusLabel(): string {
    if (this.finishedAt) return '已读完';
    if (this.fraction <= 0) return this.cfi !== '' ? '已读 0%' : '未读';
    return `读到 ${Math.round(this.fraction * 100)}%`;
  }

  toShelfBook(): ShelfBook {
    const { id, bookId, lang, title, author, relPath, coverUrl, imported, cfi, fraction } = this;
    const updatedAt = this.lastOpenedAt ?? this.addedAt ?? new Date();
    return new ShelfBook({ id, bookId, lang, title, author, relPath, coverUrl, imported, cfi, fraction, updatedAt });
  }
}

function detailsOf(summary: BookSummary): Partial<LibraryBook> {
  const { title, titleZh, author, lang, coverUrl, level, cefr, wordCount, description, ratingBadge } = summary;
  const category = summary.categoryParentName || summary.categoryName;
  return { title, titleZh, author, lang, coverUrl, level, cefr, wordCount, description, ratingBadge, category };
}
