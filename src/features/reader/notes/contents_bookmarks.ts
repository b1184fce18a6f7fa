import type { Emitter } from '../../../common/async/emitter.ts';
import { Endings } from '../../../common/async/endings.ts';
import { ChangeNotifier } from '../../../common/change_notifier.ts';
import type { ReaderEngine } from '../../../engine/reader/reader_engine.ts';
import type { BookmarkDescription } from '../../../engine/reader/text/bookmark_locator.ts';
import type { ReaderBars } from '../bars/reader_bars.ts';
import type { TocBookmark } from '../contents/contents_rows.ts';
import type { PlaceMove } from '../place_keeper.ts';
import type { BookBookmarks } from './book_bookmarks.ts';

interface Position {
  readonly layoutKey: string;
  /** None for a place that the book doesn't have. */
  readonly description: BookmarkDescription | undefined;
}

/** The bookmarks as the contents show them. Finding one's page lays its chapter out, so that waits for the panel. */
export class ContentsBookmarks extends ChangeNotifier {
  /** By CFI. */
  private readonly _positions = new Map<string, Position>();
  private readonly _endings = new Endings();
  /** What the row of the current position has done; a new one for each opening and each place. */
  private _row: { isToggling?: boolean; addedId?: string | undefined } = {};
  private _isOpen = false;
  private _isLookingUp = false;

  constructor(
    private readonly _engine: ReaderEngine,
    private readonly _bookmarks: BookBookmarks,
    bars: ReaderBars,
    moves: Emitter<PlaceMove>,
  ) {
    super();
    this._endings.listen(bars, () => this._followPanel(bars.panel === 'toc'));
    this._endings.listen(_bookmarks, () => this._update());
    this._endings.listen(_engine.pageVersion, () => void this._lookUp());
    this._endings.listen(_engine.ready, () => this._update());
    this._endings.add(moves.listen(({ isElsewhere }) => isElsewhere && this._resetRow()));
  }

  /** Those that have been looked up. After a new layout a row keeps its chapter, and waits for its page. */
  get rows(): readonly TocBookmark[] {
    const layoutKey = this._layoutKey;
    return this._bookmarks.all.flatMap((bookmark) => {
      const position = this._positions.get(bookmark.cfi);
      const { tocId, page } = position?.description ?? {};
      return position ? [{ bookmark, tocId, page: position.layoutKey === layoutKey ? page : undefined }] : [];
    });
  }

  /** The bookmark that the row has added, and would take away again. */
  get addedId(): string | undefined {
    return this._bookmarks.all.find(({ id }) => id === this._row.addedId)?.id;
  }

  /** Not on a page that had its bookmark before. */
  get canToggle(): boolean {
    const isOwn = this._row.isToggling === true || this.addedId !== undefined;
    return this._engine.ready.value && (isOwn || !this._bookmarks.visible);
  }

  readonly toggle = async (): Promise<void> => {
    const row = this._row;
    if (row.isToggling) return;
    row.isToggling = true;
    row.addedId = (await this._bookmarks.toggle(this.addedId))?.id ?? row.addedId;
    row.isToggling = false;
    this.notifyListeners();
  };

  override dispose(): void {
    this._isOpen = false;
    this._endings.dispose();
    super.dispose();
  }

  private get _layoutKey(): string {
    return `${this._engine.layoutSignature}|${this._engine.bookPageTotal}`;
  }

  private _followPanel(isOpen: boolean): void {
    if (isOpen === this._isOpen) return;
    this._isOpen = isOpen;
    if (!isOpen) return;
    this._resetRow();
    void this._bookmarks.refresh();
  }

  private _resetRow(): void {
    this._row = {};
    this.notifyListeners();
  }

  private _update(): void {
    this.notifyListeners();
    void this._lookUp();
  }

  private async _lookUp(): Promise<void> {
    if (this._isLookingUp) return;
    this._isLookingUp = true;
    for (let cfi = this._nextUnknown(); cfi !== undefined; cfi = this._nextUnknown()) {
      const layoutKey = this._layoutKey;
      const description = await this._engine.describeBookmark(cfi);
      // A new layout cuts a lookup short: its "nothing" says nothing of the bookmark.
      if (layoutKey !== this._layoutKey) continue;
      this._positions.set(cfi, { layoutKey, description });
      this.notifyListeners();
    }
    this._isLookingUp = false;
  }

  private _nextUnknown(): string | undefined {
    if (!this._isOpen || !this._engine.ready.value) return undefined;
    const layoutKey = this._layoutKey;
    return this._bookmarks.all.find(({ cfi }) => this._positions.get(cfi)?.layoutKey !== layoutKey)?.cfi;
  }
}
