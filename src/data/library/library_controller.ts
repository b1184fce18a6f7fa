import { Endings } from '../../common/async/endings.ts';
import { ChangeNotifier } from '../../common/change_notifier.ts';
import { appLifecycle, networkReturns } from '../../platform/app_lifecycle.ts';
import type { Files } from '../../platform/storage/files.ts';
import type { ImageCache } from '../../platform/storage/image_cache.ts';
import type { Preferences } from '../../platform/storage/preferences.ts';
import type { Records } from '../../platform/storage/records.ts';
import type { BookSummary } from '../catalog/book_summary.ts';
import type { HttpCatalogRepository } from '../catalog/catalog_repository.ts';
import type { BookImportChoice } from '../import/prepare_book_import.ts';
import type { SessionManager } from '../session/session_manager.ts';
import type { BookDetail } from './book_detail.ts';
import { BookDownloads } from './book_downloads.ts';
import type { HttpBookRepository } from './book_repository.ts';
import { ImportedBooks } from './imported_books.ts';
import type { LibraryBook } from './library_book.ts';
import { LibraryContext } from './library_context.ts';
import type { ShelfGroupInfo } from './library_models.ts';
import type { GroupConflict } from './library_state.ts';
import { LocalGroups } from './local_groups.ts';
import { type ReadingPosition, ReadingPositions } from './reading_positions.ts';
import { ShelfEdits } from './shelf_edits.ts';
import type { ShelfGroups } from './shelf_groups.ts';
import { PositionUpload } from './sync/position_upload.ts';
import { ServiceGroups } from './sync/service_groups.ts';
import { ShelfSync } from './sync/shelf_sync.ts';
import { BundledUserGuide, type UserGuideAssets, userGuideId } from './user_guide/bundled_user_guide.ts';
import { UserGuideShelf } from './user_guide/user_guide_shelf.ts';

export interface LibraryServices {
  readonly files: Files;
  readonly preferences: Preferences;
  readonly records: Records;
  readonly imageCache: ImageCache;
  readonly guide: UserGuideAssets;
  /** Deletes what the app can make again, as far as that works. */
  readonly makeRoom?: () => Promise<unknown>;
  /** The reader's own edition: nothing of the library reaches the service, and it gets no repositories. */
  readonly localLibrary: boolean;
  readonly bookRepository?: HttpBookRepository | undefined;
  readonly catalogRepository?: HttpCatalogRepository | undefined;
}

/**
 * The reader's library: imported books, the service's shelf, groups, positions and downloads, as the present account
 * has them. Operations wait until the account's library is restored, and fail when the account changes under them.
 */
export class LibraryController extends ChangeNotifier {
  readonly localOnly: boolean;
  /** Reading positions are sent by the library itself. */
  readonly hasBookRepository: boolean;
  private readonly _context: LibraryContext;
  private readonly _guide: UserGuideShelf;
  private readonly _imports: ImportedBooks;
  private readonly _groups: ShelfGroups;
  private readonly _edits: ShelfEdits;
  private readonly _upload: PositionUpload;
  private readonly _positions: ReadingPositions;
  private readonly _downloads: BookDownloads;
  private readonly _sync: ShelfSync;
  private readonly _endings = new Endings();

  constructor(services: LibraryServices) {
    super();
    const { files, preferences, localLibrary, bookRepository, catalogRepository } = services;
    this.localOnly = localLibrary;
    this.hasBookRepository = bookRepository !== undefined;
    this._context = new LibraryContext(services, localLibrary, {
      changed: () => this.notifyListeners(),
      saved: () => this._sync.armRetry(),
      left: () => this._leaveOwner(),
      restoreGuide: () => this._guide.restore(),
      restored: () => this._restored(),
    });
    this._imports = new ImportedBooks(this._context);
    this._guide = new UserGuideShelf(
      this._context,
      this._imports,
      new BundledUserGuide(services.guide, files, preferences, this._context.tables),
    );
    this._upload = new PositionUpload(this._context, bookRepository);
    this._sync = new ShelfSync(this._context, catalogRepository, this._upload);
    this._positions = new ReadingPositions(this._context, this._upload, this.hasBookRepository, this.sync);
    this._groups = localLibrary
      ? new LocalGroups(this._context)
      : new ServiceGroups(this._context, catalogRepository, this.sync);
    this._edits = new ShelfEdits(this._context, this._imports, this.sync);
    this._downloads = new BookDownloads(this._context, bookRepository, services.imageCache);
  }

  // Whose library it is

  /** Follows the session from now on. */
  bind(session: SessionManager): void {
    session.accountData.awaitWriter(this._context.storage.idle);
    // A hidden page's timers come late or never, and what the reader did elsewhere shows on return.
    this._endings.listen(appLifecycle, () => appLifecycle.value !== 'detached' && void this.sync());
    this._endings.add(networkReturns.listen(() => void this.sync()));
    this._context.owner.bind(session);
  }

  get ownerId(): string | undefined {
    return this._context.owner.id;
  }

  /** Rises whenever an owner's library is loaded; whoever began something before finds it changed. */
  get generation(): number {
    return this._context.owner.generation;
  }

  /** Gives a test of whether the library is still the one that is loaded now. */
  stamp(): () => boolean {
    const { ownerId, generation } = this;
    return () => ownerId === this.ownerId && generation === this.generation;
  }

  get isRestored(): boolean {
    return this._context.owner.isRestored;
  }

  /** The device refused the last write; the change holds in memory and is stored with the next one. */
  get writeRefused(): boolean {
    return this._context.storage.refused;
  }

  /** Ends when the present owner's books are there; at once when there is no owner. */
  async whenRestored(): Promise<void> {
    if (this.ownerId !== undefined) await this._context.owner.begin();
  }

  override dispose(): void {
    this._endings.dispose();
    super.dispose();
    this._context.owner.dispose();
  }

  // What is in it

  /** A new list at each call: imported books first, then the catalogue's. */
  get books(): readonly LibraryBook[] {
    return this._context.state.books;
  }

  byId(id: string): LibraryBook | undefined {
    return this.books.find((book) => book.id === id);
  }

  byBookId(bookId: string): LibraryBook | undefined {
    return this.byId(`srv_${bookId}`);
  }

  /** By the key that records are filed under: the catalogue's id, or an imported book's own. */
  byKey(bookKey: string): LibraryBook | undefined {
    return this.byBookId(bookKey) ?? this.byId(bookKey);
  }

  /** The books last opened or added come first. */
  get onShelfBooks(): readonly LibraryBook[] {
    const activity = ({ lastOpenedAt, addedAt }: LibraryBook) => (lastOpenedAt ?? addedAt)?.getTime() ?? 0;
    return this.books.filter(({ onShelf }) => onShelf).sort((a, b) => activity(b) - activity(a));
  }

  get groups(): readonly ShelfGroupInfo[] {
    return this._context.state.snapshot.groups;
  }

  /** Also by the id that it had before the service gave it its own. */
  group(id: string): ShelfGroupInfo | undefined {
    const { state } = this._context;
    return state.group(state.presentGroupId(id));
  }

  // Bringing books in and taking them out

  /** Stores an inspected file as a new book. */
  async importFile(choice: BookImportChoice): Promise<LibraryBook> {
    return this.byId(await this._imports.importFile(choice))!;
  }

  addToShelf(bookId: string, { book }: { readonly book?: BookSummary } = {}): Promise<void> {
    return this._edits.addToShelf(bookId, book);
  }

  removeFromShelf(id: string): Promise<void> {
    return id === userGuideId ? this._guide.remove() : this._edits.removeFromShelf(id);
  }

  /** Puts the user guide back on the shelf when it is missing. */
  async ensureUserGuide(): Promise<LibraryBook> {
    await this._guide.ensure();
    return this.byId(userGuideId)!;
  }

  /** Gives the book with its file on the device, downloaded if need be; `onProgress` gets 0 to 1. */
  async ensureDownloaded(
    detail: BookDetail,
    repository?: HttpBookRepository,
    { onProgress }: { readonly onProgress?: (fraction: number) => void } = {},
  ): Promise<LibraryBook> {
    await this._downloads.ensure(detail, repository, onProgress);
    return this.byBookId(detail.book.id)!;
  }

  /** Forgets a download that proved to be no book. */
  dropDownload(bookId: string): Promise<void> {
    return this._downloads.drop(bookId);
  }

  // Order on the shelf

  pin(id: string): Promise<void> {
    return this._edits.pin(id, true);
  }

  unpin(id: string): Promise<void> {
    return this._edits.pin(id, false);
  }

  createGroup(name: string): Promise<ShelfGroupInfo> {
    return this._groups.create(name);
  }

  renameGroup(id: string, name: string): Promise<ShelfGroupInfo> {
    return this._groups.rename(id, name);
  }

  deleteGroup(id: string): Promise<void> {
    return this._groups.delete(id);
  }

  /** Out of every group without a group's id. */
  moveToGroup(id: string, groupId: string | undefined): Promise<void> {
    return this._groups.move(id, groupId);
  }

  /** What became of a group whose name the service had already; told once. */
  takeGroupConflictMessage(): GroupConflict | undefined {
    const { state } = this._context;
    const conflict = state.groupConflict;
    state.groupConflict = undefined;
    return conflict;
  }

  // Reading

  updateProgress(id: string, cfi: string, fraction: number): Promise<void> {
    return this._positions.updateProgress(id, cfi, fraction);
  }

  markOpened(id: string, place?: ReadingPosition): Promise<void> {
    return this._positions.markOpened(id, place);
  }

  markFinished(id: string, finished: boolean): Promise<void> {
    return this._positions.markFinished(id, finished);
  }

  clearReadingRecord(id: string): Promise<void> {
    return this._positions.clearReadingRecord(id);
  }

  /** The position in a catalogue book that the service doesn't have yet. */
  pendingReadingPosition(bookId: string): ReadingPosition | undefined {
    return this._positions.pendingReadingPosition(bookId);
  }

  flushReadingProgress(): Promise<boolean> {
    return this._upload.flush();
  }

  // Service and storage

  /** Sends what the service doesn't have and takes its shelf over. True when nothing is left to send or to store. */
  readonly sync = (): Promise<boolean> => this._sync.sync();

  /** What `cleanCache` would free. */
  cacheBytes(): Promise<number> {
    return this._downloads.cacheBytes();
  }

  /** Deletes downloads that are on nobody's shelf, and pictures from the network; gives the books' paths. */
  cleanCache(): Promise<readonly string[]> {
    return this._downloads.cleanCache();
  }

  private _leaveOwner(): void {
    this._sync.stop();
    this._upload.stop();
  }

  private _restored(): void {
    this._upload.schedule();
    this.notifyListeners();
    void this.sync();
  }
}
