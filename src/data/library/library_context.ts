import type { DeviceStorage } from '../../platform/storage/device_storage.ts';
import { BookFiles } from './book_files.ts';
import { BookTables } from './book_tables.ts';
import { LibraryOwner } from './library_owner.ts';
import { LibraryState } from './library_state.ts';
import { LibraryStorage } from './library_storage.ts';

interface LibraryEvents {
  /** The screens have something else to show. */
  readonly changed: () => void;
  /** A write has ended, well or badly. */
  readonly saved: () => void;
  /** Another account's library, or none, is about to be loaded. */
  readonly left: () => void;
  /** A step of the restore; it never fails. */
  readonly restoreGuide: () => Promise<void>;
  readonly restored: () => void;
}

interface ContextServices extends Pick<DeviceStorage, 'files' | 'preferences' | 'records'> {
  /** Deletes what the app can make again, as far as that works. */
  readonly makeRoom?: () => Promise<unknown>;
}

/** What the library's duties share: its content, the place where it is stored, and whose it is. */
export class LibraryContext {
  readonly state: LibraryState;
  readonly files: BookFiles;
  readonly tables: BookTables;
  readonly owner: LibraryOwner;
  readonly storage: LibraryStorage;
  private readonly _makeRoom: (() => Promise<unknown>) | undefined;
  private readonly _isWhole: boolean;
  private _swept: Promise<void> | undefined;

  constructor(
    { files, preferences, records, makeRoom }: ContextServices,
    readonly localLibrary: boolean,
    private readonly _events: LibraryEvents,
  ) {
    this._makeRoom = makeRoom;
    this.state = new LibraryState(localLibrary);
    this.files = new BookFiles(files);
    this.tables = new BookTables(records, preferences);
    this.storage = new LibraryStorage(preferences, localLibrary);
    this._isWhole = this.storage.readDevice(this.state);
    this.owner = new LibraryOwner({
      load: (owner) => this._load(owner),
      complete: () => this._complete(),
      restored: _events.restored,
    });
  }

  changed(): void {
    this._events.changed();
  }

  /** Stores the present state in one step; `device` when a change concerns all accounts. False when it was refused. */
  async save({ device = false } = {}): Promise<boolean> {
    const stored = await this.storage.save(this.state, this.owner.id, { device });
    this._events.saved();
    return stored;
  }

  /**
   * Stores a state without some books, and then deletes their files. False when it was refused: the files are all there,
   * and the next start deletes those that no book has. On a full device something else has to make the room for it.
   */
  async saveRemoval(files: readonly string[]): Promise<boolean> {
    let stored = await this.save({ device: true });
    if (!stored && this._makeRoom) {
      await this._makeRoom();
      stored = await this.save({ device: true });
    }
    if (!stored) return false;
    await this.files.deleteUnlisted(files, this.state);
    await this.tables.dropUnlisted(this.state);
    return true;
  }

  private _load(owner: string | undefined): void {
    this._events.left();
    this.state.setOwner(owner === undefined ? undefined : this.storage.readOwner(owner));
    this.changed();
  }

  private async _complete(): Promise<void> {
    // Once, before anything can write a book: what is unknown then belongs to nobody.
    if (this._isWhole) await (this._swept ??= this.files.sweep(this.state));
    await this.tables.takeOverOlder(this.state);
    await this._events.restoreGuide();
  }
}
