import { SerialQueue } from '../../../common/async/serial_queue.ts';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import type { ImportedBooks } from '../imported_books.ts';
import type { LibraryContext } from '../library_context.ts';
import { LibraryOfflineException } from '../library_offline_exception.ts';
import { type BundledUserGuide, userGuideId } from './bundled_user_guide.ts';

/** Puts the user guide on the shelf once, keeps it up to date, and brings it back only when asked. */
export class UserGuideShelf {
  /** Whoever enters it has waited for the library before: the restore itself waits for this queue. */
  private readonly _queue = new SerialQueue();

  constructor(
    private readonly _context: LibraryContext,
    private readonly _imports: ImportedBooks,
    private readonly _guide: BundledUserGuide,
  ) {}

  /** A part of every restore. Without the guide the library works as well, so it never fails. */
  async restore(): Promise<void> {
    const operation = this._context.owner.operation();
    try {
      await this._queue.run(async () => {
        const { state } = this._context;
        const isListed = state.entry(userGuideId) !== undefined;
        if (!operation.isCurrent || (!isListed && state.guideInstalled)) return;
        const entry = await this._guide.prepare();
        if (!operation.isCurrent || (isListed && state.guideInstalled)) return;
        if (!isListed) state.putEntry(entry.copyWith({ addedAt: new Date() }));
        state.guideInstalled = true;
        await this._context.save({ device: true });
      });
    } catch (error) {
      debugLog(`The user guide was not prepared: ${describeError(error)}`);
    }
  }

  /** Puts the guide back on the shelf when it is missing. */
  async ensure(): Promise<void> {
    const operation = await this._context.owner.begin();
    await this._queue.run(async () => {
      const { state } = this._context;
      operation.check();
      const entry = await this._guide.prepare();
      operation.check();
      if (state.entry(userGuideId)) return;
      state.guideInstalled = true;
      if (!(await this._imports.add(entry.copyWith({ addedAt: new Date() }), operation)))
        throw new LibraryOfflineException('使用指南恢复失败，请重试', 'Could not restore the user guide. Try again.');
    });
    operation.check();
  }

  async remove(): Promise<void> {
    const operation = await this._context.owner.begin();
    await this._queue.run(async () => {
      const { state } = this._context;
      operation.check();
      const entry = state.entry(userGuideId);
      if (!entry) return;
      state.guideInstalled = true;
      if (!(await this._imports.remove(entry, operation)))
        throw new LibraryOfflineException('使用指南移除失败，请重试', 'Could not remove the user guide. Try again.');
    });
  }
}
