/*
 * Changes the local state first and brings it to the service afterwards. For catalogue books the
 * change is queued as a `ShelfOp`, saved and followed by a sync run. Imported books skip the
 * queue: a pin is just saved, and removal is left to `ImportedBooks`.
 */
import type { BookSummary } from '../catalog/book_summary.ts';
import type { ImportedBooks } from './imported_books.ts';
import type { LibraryContext } from './library_context.ts';
import { ShelfItemModel, ShelfOp, ShelfSnapshot } from './library_models.ts';
import { LibraryOfflineException } from './library_offline_exception.ts';

/** Puts books on the shelf, pins them there and takes them off. */
export class ShelfEdits {
  constructor(
    private readonly _context: LibraryContext,
    private readonly _imports: ImportedBooks,
    private readonly _sync: () => Promise<boolean>,
  ) {}

  async pin(id: string, pinned: boolean): Promise<void> {
    const operation = await this._context.owner.begin();
    const { state } = this._context;
    const pinnedAt = pinned ? new Date() : undefined;
    const entry = state.entry(id);
    // A catalogue book needs an item on the shelf to be pinned; without one nothing is changed or
    // queued.
    const bookId = state.catalogId(id);
    if (entry) {
      state.putEntry(entry.copyWith({ pinnedAt }));
      this._context.changed();
      await this._context.save();
    } else if (bookId !== undefined && state.item(bookId)) {
      const change = pinnedAt ? { pinnedAt } : { clearPin: true };
      state.changeItems((item) => (item.book.id === bookId ? item.copyWith(change) : item));
      await this._send(new ShelfOp(pinned ? 'pin' : 'unpin', { bookIds: [bookId] }));
    }
    operation.check();
  }

  /** For catalogue books; the local library has none. */
  async addToShelf(bookId: string, book?: BookSummary): Promise<void> {
    const operation = await this._context.owner.begin();
    const { state } = this._context;
    if (bookId === '' || bookId.startsWith('imp_') || state.localLibrary) return;
    const known = state.item(bookId);
    // The caller's summary wins, then the one on the shelf. The last resort, from the reading
    // record, may be a placeholder that holds little more than the id.
    const summary = book ?? known?.book ?? state.reading(bookId).summary;
    if (!known) {
      const item = new ShelfItemModel(summary, undefined, undefined, new Date());
      state.snapshot = new ShelfSnapshot(state.snapshot.groups, [...state.snapshot.items, item]);
    }
    state.rememberSummary(summary);
    // A book that is on the shelf already isn't added twice: its summary is remembered, and the
    // save and the sync run still take place.
    await this._send(known ? undefined : new ShelfOp('add', { bookIds: [bookId] }));
    operation.check();
  }

  /** An imported book goes with its files; a catalogue book stays on the device until the cache is cleaned. */
  async removeFromShelf(id: string): Promise<void> {
    const operation = await this._context.owner.begin();
    const { state } = this._context;
    const entry = state.entry(id);
    const bookId = state.catalogId(id);
    if (entry) {
      // This path queues nothing; a removal that fails ends in the exception.
      if (!(await this._imports.remove(entry, operation)))
        throw new LibraryOfflineException('删除失败，请重试', 'Could not remove the book. Try again.');
    } else if (bookId !== undefined) {
      state.removeItems([bookId]);
      await this._send(new ShelfOp('remove', { bookIds: [bookId] }));
    }
    operation.check();
  }

  /**
   * Queues before saving, so that the save comes after both the change and its operation. The
   * results of the save and the sync run are ignored: false from either doesn't fail the edit.
   */
  private async _send(op: ShelfOp | undefined): Promise<void> {
    if (op) this._context.state.enqueue(op);
    this._context.changed();
    await this._context.save();
    await this._sync();
  }
}
