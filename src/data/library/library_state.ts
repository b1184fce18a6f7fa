import type { BookSummary } from '../catalog/book_summary.ts';
import { LibraryBook } from './library_book.ts';
import type { ShelfGroupInfo, ShelfItemModel } from './library_models.ts';
import { ShelfOp, ShelfSnapshot } from './library_models.ts';
import { type LocalShelfEntry, type PersonalFields, untouched } from './local_shelf_entry.ts';
import { ReadingCacheEntry } from './reading_cache_entry.ts';

/** The most changes that one request takes to the service. */
export const largestBatch = 1000;

/** The first changes of the queue with the key that was made for them; exactly these go out under it until it is decided. */
export interface SentBatch {
  readonly key: string;
  readonly ops: readonly ShelfOp[];
}

/** The service had a group of this name already: a new group has joined it, or a renamed one kept its old name. */
export interface GroupConflict {
  readonly kind: 'merged' | 'nameKept';
  readonly name: string;
}

/** What belongs to one account. */
export interface OwnerState {
  /** The service's shelf, or the groups of the local library. */
  snapshot: ShelfSnapshot;
  /** Shelf changes that the service doesn't have yet, in the order in which they were made. */
  pendingOps: readonly ShelfOp[];
  batch: SentBatch | undefined;
  /** By the catalogue's id. */
  readings: ReadonlyMap<string, ReadingCacheEntry>;
  /** By the id of the imported book. */
  readonly personal: ReadonlyMap<string, PersonalFields>;
}

const nothing: OwnerState = {
  snapshot: ShelfSnapshot.empty,
  pendingOps: [],
  batch: undefined,
  readings: new Map(),
  personal: new Map(),
};

/** Group not yet created on the service. */
export function isTempGroupId(id: string | undefined): boolean {
  return id?.startsWith('tmp:') ?? false;
}

/** All that the library holds in memory, with the changes that several duties make to it. Nothing here waits. */
export class LibraryState {
  /** Imported books, the newest first, with the fields of the present account. */
  entries: readonly LocalShelfEntry[] = [];
  /** Catalogue id to the path of the EPUB under the documents folder. */
  downloads: ReadonlyMap<string, string> = new Map();
  /** The user guide has been on the shelf once; whoever removed it doesn't get it back unasked. */
  guideInstalled = false;
  snapshot = nothing.snapshot;
  pendingOps = nothing.pendingOps;
  batch: SentBatch | undefined = undefined;
  readings = nothing.readings;
  /** Told to the reader once. */
  groupConflict: GroupConflict | undefined = undefined;
  private _createdGroups = new Map<string, string>();

  constructor(readonly localLibrary: boolean) {}

  /** Turns to another account; without one, the imported books stay as if nobody had touched them. */
  setOwner({ personal, ...owner }: OwnerState = nothing): void {
    Object.assign(this, owner);
    this.groupConflict = undefined;
    this._createdGroups = new Map();
    this.entries = this.entries.map((entry) => entry.copyWith({ ...untouched, ...personal.get(entry.id) }));
  }

  /** Imported books first, then the shelf, then what is only downloaded, then what was only opened. */
  get books(): LibraryBook[] {
    const groups = new Set(this.snapshot.groups.map(({ id }) => id));
    const imported = this.entries.map((entry) =>
      LibraryBook.imported(entry, groups.has(entry.groupId ?? '') ? entry.groupId : undefined),
    );
    if (this.localLibrary) return imported;
    const items = new Map(this.snapshot.items.map((item) => [item.book.id, item]));
    const ids = new Set([...items.keys(), ...this.downloads.keys(), ...this.readings.keys()]);
    return [
      ...imported,
      ...Array.from(ids, (id) =>
        LibraryBook.catalog(id, this.downloads.get(id) ?? '', items.get(id), this.readings.get(id)),
      ),
    ];
  }

  /** The catalogue's id behind a library id; none for imported books, and for all in the local library. */
  catalogId(libraryId: string): string | undefined {
    if (this.localLibrary || libraryId.startsWith('imp_')) return undefined;
    return libraryId.replace(/^srv_/, '') || undefined;
  }

  // Imported books

  entry(id: string): LocalShelfEntry | undefined {
    return this.entries.find((entry) => entry.id === id);
  }

  /** Takes the place of the entry of the same id, else the given one. */
  putEntry(entry: LocalShelfEntry, at = 0): void {
    this.entries = this.entry(entry.id)
      ? this.entries.map((old) => (old.id === entry.id ? entry : old))
      : this.entries.toSpliced(at, 0, entry);
  }

  removeEntry(id: string): void {
    this.entries = this.entries.filter((entry) => entry.id !== id);
  }

  // Catalogue books

  /** What is known of the account's reading of the book, known or not so far. */
  reading(bookId: string): ReadingCacheEntry {
    return this.readings.get(bookId) ?? new ReadingCacheEntry(bookId);
  }

  putReading(reading: ReadingCacheEntry): void {
    this.readings = new Map(this.readings).set(reading.id, reading);
  }

  item(bookId: string): ShelfItemModel | undefined {
    return this.snapshot.items.find(({ book }) => book.id === bookId);
  }

  changeItems(change: (item: ShelfItemModel) => ShelfItemModel): void {
    this.snapshot = new ShelfSnapshot(this.snapshot.groups, this.snapshot.items.map(change));
  }

  removeItems(bookIds: readonly string[]): void {
    const items = this.snapshot.items.filter(({ book }) => !bookIds.includes(book.id));
    this.snapshot = new ShelfSnapshot(this.snapshot.groups, items);
  }

  rememberSummary(summary: BookSummary): void {
    if (summary.id === '') return;
    this.changeItems((item) => (item.book.id === summary.id ? item.copyWith({ book: summary }) : item));
    this.putReading(this.reading(summary.id).copyWith({ summary }));
  }

  // Groups

  group(id: string): ShelfGroupInfo | undefined {
    return this.snapshot.groups.find((group) => group.id === id);
  }

  setGroups(groups: readonly ShelfGroupInfo[]): void {
    this.snapshot = new ShelfSnapshot(groups, this.snapshot.items);
  }

  /** What the service says of a group now. */
  replaceGroupInfo(info: ShelfGroupInfo): void {
    const { groups } = this.snapshot;
    const isKnown = this.group(info.id) !== undefined;
    this.setGroups(isKnown ? groups.map((group) => (group.id === info.id ? info : group)) : [...groups, info]);
  }

  /** The group that took the place of a temporary one; a screen may still know it by its old id. */
  presentGroupId(id: string): string {
    return this._createdGroups.get(id) ?? id;
  }

  /** Its books stay, without a group. */
  removeGroup(id: string): void {
    this.setGroups(this.snapshot.groups.filter((group) => group.id !== id));
    this.changeItems((item) => (item.groupId === id ? item.copyWith({ clearGroup: true }) : item));
    this.entries = this.entries.map((entry) => (entry.groupId === id ? entry.copyWith({ groupId: undefined }) : entry));
  }

  /** The service has created a temporary group, or has one of the same name that takes its place. */
  replaceGroup(temporaryId: string, created: ShelfGroupInfo): void {
    const { groups } = this.snapshot;
    const known = groups.some(({ id }) => id === created.id);
    this._createdGroups.set(temporaryId, created.id);
    this.setGroups(
      known
        ? groups.filter(({ id }) => id !== temporaryId)
        : groups.map((group) => (group.id === temporaryId ? created.copyWith({ name: group.name }) : group)),
    );
    const groupId = created.id;
    this.changeItems((item) => (item.groupId === temporaryId ? item.copyWith({ groupId }) : item));
    this.entries = this.entries.map((entry) => (entry.groupId === temporaryId ? entry.copyWith({ groupId }) : entry));
    this.pendingOps = this.pendingOps
      .filter((op) => !(op.isCreateGroup && op.groupId === temporaryId))
      .map((op) => (op.groupId === temporaryId ? new ShelfOp(op.op, { ...op, groupId }) : op));
  }

  // The queue for the service

  enqueue(op: ShelfOp): void {
    this.pendingOps = [...this.pendingOps, op];
  }

  /** Takes out exactly these, not others like them. */
  dropOps(ops: readonly ShelfOp[]): void {
    this.pendingOps = this.pendingOps.filter((op) => !ops.includes(op));
  }

  /** Gives up changes for a group that is gone. Books that were to move there still leave the group where they were. */
  forgetGroup(ops: readonly ShelfOp[]): void {
    this.pendingOps = this.pendingOps.flatMap((op) => {
      if (!ops.includes(op)) return [op];
      return op.op === 'move' ? [new ShelfOp('ungroup', { bookIds: op.bookIds })] : [];
    });
  }

  createOpOf(groupId: string): ShelfOp | undefined {
    return this.pendingOps.findLast((op) => op.isCreateGroup && op.groupId === groupId);
  }

  /** Changes for a group that neither exists on the service nor will be created there. */
  get orphanedOps(): readonly ShelfOp[] {
    return this.pendingOps.filter(({ groupId }) => groupId && isTempGroupId(groupId) && !this.createOpOf(groupId));
  }

  /** The service's shelf, once it has all changes of this device. */
  installShelf(shelf: ShelfSnapshot): void {
    this.snapshot = shelf;
    for (const { book } of shelf.items) {
      const reading = this.readings.get(book.id);
      if (reading) this.putReading(reading.copyWith({ summary: book }));
    }
  }
}
