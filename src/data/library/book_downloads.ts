/*
 * Keeps the device-wide map from catalogue id to EPUB path in step with the files on disk. Public
 * methods first wait for an operation from the library's owner and check it again after slow
 * steps, so work begun for one account fails once another takes over. Removals go through
 * `_forget`, and what may be cleaned is decided by `_unshelved`.
 */
import { StateError } from '../../common/errors.ts';
import { sum } from '../../common/sum.ts';
import type { ImageCache } from '../../platform/storage/image_cache.ts';
import { BookSummary } from '../catalog/book_summary.ts';
import type { BookDetail } from './book_detail.ts';
import type { HttpBookRepository } from './book_repository.ts';
import type { LibraryContext } from './library_context.ts';

/** Catalogue books on the device, which all accounts share, and the room that they and the covers take. */
export class BookDownloads {
  constructor(
    private readonly _context: LibraryContext,
    private readonly _repository: HttpBookRepository | undefined,
    private readonly _images: ImageCache,
  ) {}

  /** Downloads the book unless it is on the device. */
  async ensure(
    detail: BookDetail,
    repository: HttpBookRepository | undefined = this._repository,
    onProgress?: (fraction: number) => void,
  ): Promise<void> {
    if (this._context.localLibrary) throw new StateError('阅读版不提供官方书籍下载');
    const operation = await this._context.owner.begin();
    const { state, files } = this._context;
    const { book } = detail;
    const present = state.downloads.get(book.id);
    // A listed path is not enough: if the file is gone or can't be checked, the book is downloaded
    // again.
    if (present && (await files.exists(present))) {
      operation.check();
      state.rememberSummary(book);
      this._context.changed();
      await this._context.save();
      return operation.check();
    }
    operation.check();
    if (!repository) throw new StateError('没有书库仓库，无法下载');
    const path = await repository.downloadBook(detail, (fraction) => {
      // Progress that comes after a change of account is dropped quietly; the check after the
      // download does the throwing.
      if (operation.isCurrent) onProgress?.(fraction);
    });
    // Must come before the path is listed. A file left unlisted here is for the sweep at a later
    // start.
    operation.check();
    state.downloads = new Map(state.downloads).set(book.id, path);
    // An empty description in `detail` still replaces the old one; only null or undefined falls
    // back.
    state.rememberSummary(new BookSummary({ ...book, description: detail.description ?? book.description }));
    this._context.changed();
    await this._context.save({ device: true });
    operation.check();
  }

  /** For one that proved to be no book: `ensure` then downloads it anew. */
  async drop(bookId: string): Promise<void> {
    const operation = await this._context.owner.begin();
    await this._forget([bookId]);
    operation.check();
    this._context.changed();
  }

  /** What cleaning would free: downloads that are on nobody's shelf, and pictures from the network. */
  async cacheBytes(): Promise<number> {
    const operation = await this._context.owner.begin();
    const lengths = await Promise.all(this._unshelved.map(([, path]) => this._context.files.length(path)));
    // A failed count is taken as 0: files of 300 and 200 bytes then give 500.
    const images = await this._images.byteCount().catch(() => 0);
    operation.check();
    return sum([...lengths, images]);
  }

  /** Gives the paths of the books that were deleted. */
  async cleanCache(): Promise<readonly string[]> {
    const operation = await this._context.owner.begin();
    const paths = await this._forget(this._unshelved.map(([id]) => id));
    operation.check();
    await this._images.clear().catch(() => {});
    operation.check();
    this._context.changed();
    return paths;
  }

  private async _forget(bookIds: readonly string[]): Promise<readonly string[]> {
    const { state } = this._context;
    // Paths are read before the entries go; ids without a download are skipped.
    const paths = bookIds.map((id) => state.downloads.get(id) ?? '').filter((path) => path !== '');
    state.downloads = new Map([...state.downloads].filter(([id]) => !bookIds.includes(id)));
    // Files are deleted only once the shortened list is stored, so no stored list names a deleted
    // file.
    await this._context.saveRemoval(paths);
    return paths;
  }

  private get _unshelved(): readonly [string, string][] {
    const { state, storage } = this._context;
    // The snapshot may hold books not stored yet. With downloads a, b, c, a on a stored shelf and
    // b in the snapshot, only c is left.
    const shelved = new Set([...storage.shelvedBookIds, ...state.snapshot.items.map(({ book }) => book.id)]);
    return [...state.downloads].filter(([id]) => !shelved.has(id));
  }
}
