/*
 * Holds what an imported book's page needs beyond its entry: the file's size and the removal.
 * Construction notes the visit and starts measuring the file. The entry itself isn't kept but
 * looked up in the library on each access.
 */
import { CoreScope } from '../../../app/core_scope.ts';
import { confirmImportedRemove } from '../../../app/routes.tsx';
import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import { LatestLoad } from '../../../common/latest_load.ts';
import type { LibraryBook } from '../../../data/library/library_book.ts';
import type { ViewContext } from '../../../ui/view_context.ts';
import { removeErrorText } from './detail_error_texts.ts';
import { DetailVisit } from './detail_visit.ts';

/** An imported book on its page. The service knows nothing of it and isn't asked. */
export class ImportedDetailState extends ChangeNotifier {
  /**
   * Stays without a value for a book that isn't downloaded, as no load is started then.
   */
  readonly fileSize = new LatestLoad<number | undefined>(() => this.notifyListeners());
  private readonly _scope: CoreScope;
  private readonly _visit: DetailVisit;

  constructor(
    private readonly _context: ViewContext,
    private readonly _id: string,
  ) {
    super();
    this._scope = CoreScope.of(_context);
    this._visit = new DetailVisit(_context);
    const { entry } = this;
    // An unknown id leaves no history entry and no file to measure; the page shows its error.
    if (!entry) return;
    this._visit.record(entry);
    if (entry.downloaded) void this.fileSize.load(() => this._scope.files.length('documents', entry.relPath));
  }

  /** Changes with the library. */
  get entry(): LibraryBook | undefined {
    return this._scope.library.byId(this._id);
  }

  readonly remove = async (): Promise<void> => {
    // Taken once, so the book that was confirmed is the one removed, even if the library changes
    // while the question is open.
    const { entry } = this;
    try {
      if (!entry || !(await confirmImportedRemove(this._context, [entry]))) return;
      await this._scope.library.removeFromShelf(entry.id);
      // Closes only after the removal went through; a failure skips this and leaves the page open
      // for its message.
      this._context.route.close();
    } catch (error) {
      debugLog(`A book was not removed: ${describeError(error)}`);
      this._visit.toast(removeErrorText(this._context));
    }
  };

  override dispose(): void {
    // Ends the visit first, so a removal that fails later shows no toast on another page.
    this._visit.dispose();
    this.fileSize.dispose();
    super.dispose();
  }
}
