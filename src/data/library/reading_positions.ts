import { clamp } from '../../common/clamp.ts';
import type { LibraryContext } from './library_context.ts';
import type { LibraryOperation } from './library_owner.ts';
import type { PersonalFields } from './local_shelf_entry.ts';
import type { ReadingCacheEntry } from './reading_cache_entry.ts';
import type { PositionUpload } from './sync/position_upload.ts';

export type ReadingPosition = Pick<ReadingCacheEntry, 'cfi' | 'fraction'>;

/** Where the reader is in each book, when it was last opened and whether it is finished. */
export class ReadingPositions {
  constructor(
    private readonly _context: LibraryContext,
    private readonly _upload: PositionUpload,
    private readonly _uploads: boolean,
    private readonly _sync: () => Promise<boolean>,
  ) {}

  async updateProgress(id: string, cfi: string, fraction: number): Promise<void> {
    const operation = await this._context.owner.begin();
    const position = { cfi, fraction: clamp(fraction, 0, 1), lastOpenedAt: new Date() };
    let isNew = false;
    await this._change(operation, id, position, (reading) => {
      isNew = reading.cfi !== cfi || reading.fraction !== position.fraction;
      const progressPending = reading.progressPending || (this._uploads && (isNew || cfi === ''));
      return reading.copyWith({ ...position, updatedAt: position.lastOpenedAt, progressPending });
    });
    this._upload.schedule({ debounce: isNew });
  }

  /** `place`: where it opened. A look moves nobody: the service never gets it, and one that it still has to get stays. */
  async markOpened(id: string, place?: ReadingPosition): Promise<void> {
    const operation = await this._context.owner.begin();
    const lastOpenedAt = new Date();
    const isUnread = this._context.state.entry(id)?.cfi === '';
    await this._change(operation, id, { ...(isUnread && place), lastOpenedAt }, (reading) =>
      reading.copyWith({ ...(!reading.progressPending && place), lastOpenedAt }),
    );
  }

  async markFinished(id: string, finished: boolean): Promise<void> {
    const operation = await this._context.owner.begin();
    const mark = { finishedAt: finished ? new Date() : undefined };
    const isCatalog = await this._change(operation, id, mark, (reading) =>
      reading.copyWith({ ...mark, finishedPending: true }),
    );
    if (!isCatalog) return;
    await this._sync();
    operation.check();
  }

  /** The book starts over at its beginning. */
  async clearReadingRecord(id: string): Promise<void> {
    const operation = await this._context.owner.begin();
    const start = { cfi: '', fraction: 0, finishedAt: undefined };
    await this._change(operation, id, start, (reading) =>
      reading.copyWith({ ...start, finishedPending: false, progressPending: this._uploads }),
    );
    void this._upload.flush();
  }

  /** A position that the service doesn't have yet, and which is therefore newer than the service's. */
  pendingReadingPosition(bookId: string): ReadingPosition | undefined {
    const reading = this._context.state.readings.get(bookId);
    return reading?.progressPending ? reading : undefined;
  }

  /** Changes an imported book or a catalogue one and stores it; tells whether it was a catalogue one. */
  private async _change(
    operation: LibraryOperation,
    id: string,
    personal: Partial<PersonalFields>,
    read: (reading: ReadingCacheEntry) => ReadingCacheEntry,
  ): Promise<boolean> {
    const { state } = this._context;
    const entry = state.entry(id);
    const bookId = entry ? undefined : state.catalogId(id);
    if (entry) state.putEntry(entry.copyWith(personal));
    else if (bookId !== undefined) state.putReading(read(state.reading(bookId)));
    else return false;
    this._context.changed();
    await this._context.save();
    operation.check();
    return bookId !== undefined;
  }
}
