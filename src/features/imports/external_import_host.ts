/*
 * Passes handed-over files to receiveFile, one at a time. Changes in the intake, the library, the
 * busy flag or the app's lifecycle call _schedule, which waits for a frame and checks again before
 * _receive takes a file. Clearing the busy flag at the end is itself such a change, so the next
 * file follows without a loop.
 */
import { CoreScope } from '../../app/core_scope.ts';
import { Endings } from '../../common/async/endings.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import { type ExternalBookIntake, externalBookIntake } from '../../data/import/external_book_intake.ts';
import { appLifecycle } from '../../platform/app_lifecycle.ts';
import { afterNextFrame } from '../../platform/frame_clock.ts';
import { showVunaToast } from '../../ui/layers/vuna_toast.tsx';
import type { ViewContext } from '../../ui/view_context.ts';
import { bookImportSessionBusy } from './import_session.ts';

export function startExternalImports(context: ViewContext): ExternalImportHost {
  return new ExternalImportHost(context, externalBookIntake);
}

/** Takes the files that other apps hand over, one at a time, whenever the reader is there and the library is ready. */
export class ExternalImportHost {
  private readonly _scope: CoreScope;
  private readonly _endings = new Endings();
  private _cancelFrame: (() => void) | undefined;

  constructor(
    private readonly _context: ViewContext,
    private readonly _intake: ExternalBookIntake,
  ) {
    this._scope = CoreScope.of(_context);
    for (const source of [_intake, this._scope.library, bookImportSessionBusy, appLifecycle])
      this._endings.listen(source, this._schedule);
    // Looks the field up only on disposal, and so cancels the frame that is pending then.
    this._endings.add(() => this._cancelFrame?.());
    void _intake.start();
    // Sources that were ready beforehand have no change to announce.
    this._schedule();
  }

  dispose(): void {
    this._endings.dispose();
  }

  /** The library follows the session at once, so a restored one is the present owner's. */
  private get _ready(): boolean {
    return (
      this._intake.pendingCount > 0 &&
      !bookImportSessionBusy.value &&
      appLifecycle.value === 'resumed' &&
      this._scope.library.isRestored
    );
  }

  /**
   * An arrow function, so that it keeps its this as a listener. While a frame is pending, further
   * changes add nothing.
   */
  private readonly _schedule = (): void => {
    if (this._cancelFrame || !this._ready) return;
    this._cancelFrame = afterNextFrame(() => {
      this._cancelFrame = undefined;
      // Another import may have begun during the wait.
      if (this._ready) void this._receive();
    });
  };

  private async _receive(): Promise<void> {
    const context = this._context;
    // Set before the first await, so that neither a picked file nor another change starts a second
    // import.
    bookImportSessionBusy.value = true;
    const file = this._intake.takeNext()!;
    const isSameLibrary = this._scope.library.stamp();
    const isCurrent = () => context.mounted && isSameLibrary();
    let isDealtWith: boolean;
    try {
      const { receiveFile } = await import('./receive_file.ts');
      isDealtWith = await receiveFile(context, file, isCurrent);
    } catch (error) {
      debugLog(`A received book did not show: ${describeError(error)}`);
      // A failure while current ends with a toast and the file is discarded. After a change of
      // account the file goes back to the intake instead.
      isDealtWith = isCurrent();
      const text = context.tr('无法打开书籍，请重新选择文件', 'Could not open the book. Choose the file again.');
      if (isDealtWith) showVunaToast(context, text);
    }
    // The flag is cleared only after this, so the next file can't start while this one is being
    // discarded.
    if (isDealtWith) await this._intake.discard(file);
    else this._intake.putBack(file);
    bookImportSessionBusy.value = false;
  }
}
