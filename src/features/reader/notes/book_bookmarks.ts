import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import { LatestLoad } from '../../../common/latest_load.ts';
import { TransportError } from '../../../data/api/transport_error.ts';
import type { Bookmark, BookmarkStore } from '../../../data/notes/bookmark.ts';
import type { OpenReading } from '../open_reading.ts';
import { bookmarkPositionLabel } from './bookmark_label.ts';

/** The open book's bookmarks, and the one on the page. Tells the reader how each change went. */
export class BookBookmarks extends ChangeNotifier {
  private readonly _listed = new LatestLoad<readonly Bookmark[]>(() => {
    this._findVisible();
    this.notifyListeners();
  });
  private _visible: Bookmark | undefined;
  private _isToggling = false;

  constructor(
    private readonly _reading: OpenReading,
    private readonly _store: BookmarkStore,
  ) {
    super();
    _reading.engine.pageVersion.addListener(this._followPage);
  }

  get all(): readonly Bookmark[] {
    return this._listed.value ?? [];
  }

  /** The first that lies on view. */
  get visible(): Bookmark | undefined {
    return this._visible;
  }

  /** What can't be read leaves the list as it was. */
  async refresh(): Promise<void> {
    if (this._reading.isCurrent()) await this._listed.load(() => this._store.list(this._reading.bookKey));
  }

  readonly togglePage = async (): Promise<void> => {
    await this.toggle(this._visible?.id);
  };

  /** Removes the bookmark of this id; without one it adds one, and gives it. Does nothing during another toggle. */
  async toggle(id: string | undefined): Promise<Bookmark | undefined> {
    if (!this._reading.isCurrent() || this._isToggling) return undefined;
    this._isToggling = true;
    try {
      return id === undefined ? await this.add() : void (await this._remove(id));
    } finally {
      this._isToggling = false;
    }
  }

  /** Marks where the reader is. None when that failed, or the place has a bookmark already. */
  async add(): Promise<Bookmark | undefined> {
    const reading = this._reading;
    // Text that still glides has not told of its place yet.
    const location = reading.engine.presentLocation;
    if (!reading.isCurrent() || !location?.cfi) return undefined;
    const { cfi, chapterTitle, fraction } = location;
    const label = bookmarkPositionLabel(chapterTitle, reading.engine.bookmarkPageSnippet(cfi), fraction);
    try {
      const added = await this._store.add(reading.bookKey, cfi, label);
      reading.toast(({ tr }) => (added ? tr('已添加书签', 'Bookmark added') : tr('已添加过', 'Already added')));
      // Known at once, should the connection not last for the list.
      if (added) this._listed.set([added, ...this.all.filter(({ id }) => id !== added.id)]);
      await this.refresh();
      return added;
    } catch (error) {
      debugLog(`A bookmark was not saved: ${describeError(error)}`);
      reading.toast(({ tr }) =>
        error instanceof TransportError
          ? tr('书签未保存，请联网后重试', 'Bookmark not saved. Connect to the internet and try again.')
          : tr('书签保存失败，请重试', "Couldn't save the bookmark. Try again."),
      );
      return undefined;
    }
  }

  override dispose(): void {
    this._reading.engine.pageVersion.removeListener(this._followPage);
    this._listed.dispose();
    super.dispose();
  }

  private async _remove(id: string): Promise<void> {
    const reading = this._reading;
    try {
      await this._store.remove(reading.bookKey, id);
      this._listed.set(this.all.filter((bookmark) => bookmark.id !== id));
      await this.refresh();
      reading.toast(({ tr }) => tr('已取消书签', 'Bookmark removed'));
    } catch (error) {
      debugLog(`A bookmark was not removed: ${describeError(error)}`);
      reading.toast(({ tr }) => tr('取消书签失败，请重试', "Couldn't remove the bookmark. Try again."));
    }
  }

  private readonly _followPage = (): void => {
    const before = this._visible;
    this._findVisible();
    if (this._visible !== before) this.notifyListeners();
  };

  private _findVisible(): void {
    this._visible = this.all.find(({ cfi }) => this._reading.engine.isCfiVisible(cfi));
  }
}
