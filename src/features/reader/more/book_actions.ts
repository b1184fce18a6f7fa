/*
 * Carries out the actions on the open book and reports changes to shelf and list by toast. The
 * state of the shelf is read from the library through the open reading; only the flag for a change
 * in progress is kept here, and listeners hear when it turns. After each wait in `addToList` the
 * reading is checked again, since the book may have been closed meanwhile.
 */
import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import { LibraryBook } from '../../../data/library/library_book.ts';
import type { LibraryController } from '../../../data/library/library_controller.ts';
import { buildShareText } from '../../../data/library/share_text.ts';
import { shareText } from '../../../platform/share.ts';
import type { OpenReading } from '../open_reading.ts';

/** What can be done with the open book as a whole: share it, shelve it, put it on a list. */
export class BookActions extends ChangeNotifier {
  private _isChangingShelf = false;

  constructor(
    private readonly _reading: OpenReading,
    private readonly _library: LibraryController,
  ) {
    super();
  }

  /**
   * A reading without a catalogue book counts as shelved, a book without an entry does not.
   */
  get onShelf(): boolean {
    return !this._reading.book || (this._reading.entry?.onShelf ?? false);
  }

  get isChangingShelf(): boolean {
    return this._isChangingShelf;
  }

  /** Call it within the tap. */
  share(): void {
    const { book, entry } = this._reading;
    if (book) void shareText(buildShareText(entry ?? new LibraryBook(book)));
  }

  async toggleShelf(): Promise<void> {
    // `onShelf` is read once, before the change. The getter follows the library, so after adding a
    // book it would pick the toast for a removal.
    const { _reading: reading, _library: library, onShelf } = this;
    const bookId = reading.book?.bookId;
    if (!reading.isCurrent() || bookId === undefined || this._isChangingShelf) return;
    // Set before the first `await`, so that a second press in the same tick already finds it.
    this._showChanging(true);
    try {
      // Removal takes the id of the library entry, adding the id of the book: 102 is removed as
      // `srv_102`.
      await (onShelf ? library.removeFromShelf(`srv_${bookId}`) : library.addToShelf(bookId));
      reading.toast(({ tr }) =>
        onShelf ? tr('已移出书架', 'Removed from bookshelf') : tr('已加入书架', 'Added to bookshelf'),
      );
    } catch (error) {
      debugLog(`The shelf was not changed: ${describeError(error)}`);
      reading.toast(({ tr }) =>
        onShelf
          ? tr('移出失败，请稍后重试', "Couldn't remove. Try again later.")
          : tr('加入失败，请稍后重试', "Couldn't add. Try again later."),
      );
    }
    // Reached after a failure as well, because the error is caught above; otherwise the button
    // would stay blocked.
    this._showChanging(false);
  }

  /** A list is a group of the shelf, so the book goes on the shelf first. */
  async addToList(choose: () => Promise<{ readonly groupId?: string | undefined } | undefined>): Promise<void> {
    const { _reading: reading, _library: library } = this;
    const { book } = reading;
    if (!reading.isCurrent() || !book) return;
    try {
      const groupId = (await choose())?.groupId;
      if (groupId === undefined || !reading.isCurrent()) return;
      if (!this.onShelf && book.bookId !== undefined) await library.addToShelf(book.bookId);
      if (!reading.isCurrent()) return;
      // A sync may have given the group another id meanwhile, or taken it away.
      const group = library.group(groupId);
      // Ends in the catch below with the same toast as a failed move. A book shelved just before
      // stays on the shelf.
      if (!group) throw new Error('The list is gone.');
      // The entry is read only now, as shelving may have just created it.
      await library.moveToGroup(reading.entry?.id ?? book.id, group.id);
      reading.toast(({ tr }) => tr('已添加到书单', 'Added to list'));
    } catch (error) {
      debugLog(`A book was not added to a list: ${describeError(error)}`);
      reading.toast(({ tr }) => tr('添加到书单失败，请稍后重试', "Couldn't add to list. Try again later."));
    }
  }

  private _showChanging(isChanging: boolean): void {
    this._isChangingShelf = isChanging;
    this.notifyListeners();
  }
}
