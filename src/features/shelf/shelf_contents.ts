import type { CoreScope } from '../../app/core_scope.ts';
import { Endings } from '../../common/async/endings.ts';
import { ChangeNotifier } from '../../common/change_notifier.ts';
import { logFailure } from '../../common/debug_log.ts';
import { ItemSelection } from '../../common/selection.ts';
import type { LibraryBook } from '../../data/library/library_book.ts';
import type { ShelfGroupInfo } from '../../data/library/library_models.ts';
import { buildGroupSections, buildShelfSections, type ShelfSection } from './shelf_sections.ts';
import { ShelfSort } from './shelf_sort.ts';

/** What the shelf, or one of its groups, shows of the library, and which of its books are selected. */
export class ShelfContents extends ChangeNotifier {
  readonly selection = new ItemSelection();
  isRestored = false;
  /** None on the shelf itself, and when the group is gone. */
  group: ShelfGroupInfo | undefined;
  /** On the shelf itself, those in groups count too. */
  count = 0;
  sections: readonly ShelfSection[] = [];
  /** The books that have a tile here, in their order. */
  visibleBooks: readonly LibraryBook[] = [];
  activeSort = '';
  private _onShelf: ReadonlyMap<string, LibraryBook> = new Map();
  private _holds = 0;
  private _isBehind = false;
  private readonly _endings = new Endings();

  constructor(
    private readonly _scope: Pick<CoreScope, 'edition' | 'library' | 'appSettings'>,
    private readonly _groupId?: string,
  ) {
    super();
    this._endings.listen(_scope.library, this._follow);
    this._endings.listen(_scope.appSettings, () => {
      if (this._storedSort !== this.activeSort) this._follow();
    });
    this._read();
  }

  get isCatalog(): boolean {
    return this._scope.edition !== 'reader';
  }

  /** In the order of their choice. */
  get selectedBooks(): readonly LibraryBook[] {
    return this.selection.ids.flatMap((id) => this._onShelf.get(id) ?? []);
  }

  /**
   * Leaves the library's changes unread until the returned function is called. Each page turn is one, and each book of
   * an action: reading a thousand books anew for all of them would slow both.
   */
  hold(): () => void {
    this._holds++;
    return () => {
      this._holds--;
      if (this._isBehind) this._follow();
    };
  }

  /** Holds at once, and on every page of the shelf, also when it can't be stored. */
  readonly changeSort = (shelfSort: string): void => {
    const { appSettings } = this._scope;
    appSettings
      .update(appSettings.settings.copyWith({ shelfSort }))
      .catch(logFailure("The shelf's order was not stored"));
  };

  readonly toggleAll = (): void => {
    const ids = this.visibleBooks.map(({ id }) => id);
    this.selection.select(this.selection.count < ids.length ? ids : []);
  };

  readonly refresh = async (): Promise<void> => void (await this._scope.library.sync());

  override dispose(): void {
    this._endings.dispose();
    super.dispose();
  }

  private get _storedSort(): string {
    return ShelfSort.byKey(this._scope.appSettings.settings.shelfSort, { includeLevel: this.isCatalog }).key;
  }

  private readonly _follow = (): void => {
    this._isBehind = this._holds > 0;
    if (this._isBehind) return;
    this._read();
    this.selection.prune((id) => this._onShelf.has(id));
    this.notifyListeners();
  };

  private _read(): void {
    const { library } = this._scope;
    let books = library.onShelfBooks;
    this._onShelf = new Map(books.map((book) => [book.id, book]));
    this.isRestored = library.isRestored;
    this.activeSort = this._storedSort;
    if (this._groupId === undefined) {
      this.sections = buildShelfSections(books, library.groups, this.activeSort);
    } else {
      const group = (this.group = library.group(this._groupId));
      books = books.filter(({ groupId }) => group && groupId === group.id);
      this.sections = buildGroupSections(books, this.activeSort);
    }
    this.count = books.length;
    const cells = this.sections.flatMap((section) => section.cells);
    this.visibleBooks = cells.flatMap((cell) => (cell.kind === 'book' ? cell.book : []));
  }
}
