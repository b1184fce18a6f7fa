import { debugLog, describeError } from '../../common/debug_log.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { asObject, objectsOf, requireObject, textForm } from '../../common/json_values.ts';
import type { Preferences } from '../../platform/storage/preferences.ts';
import { ChangedTexts, type StoredPart } from './changed_texts.ts';
import { ShelfOp, ShelfSnapshot } from './library_models.ts';
import { largestBatch, type LibraryState, type OwnerState } from './library_state.ts';
import { LocalShelfEntry, personalForm } from './local_shelf_entry.ts';
import { ReadingCacheEntry } from './reading_cache_entry.ts';

const downloadsKey = 'vuna.downloads.v1';
const importsKey = 'vuna.local_shelf.v2';
const guideKey = 'vuna.user_guide.installed.v1';
const shelfKeys = 'vuna.shelf.cache.v2.';
const localGroupsKeys = 'vuna.reader.groups.v1.';
const pendingKeys = 'vuna.shelf.pending.v2.';
/** These two go on with the owner and the book; in an older form, the owner's key held all books. */
const personalKeys = 'vuna.import.reading.v1.';
const readingKeys = 'vuna.reading.v2.';
/** After it comes the time at which a copy was made. */
const copyMark = '.unreadable.';

type Queue = Pick<OwnerState, 'pendingOps' | 'batch'>;

/**
 * The library's records on the device: one set for all accounts, one for each. What can't be read counts as empty;
 * its text is kept beside its key when the key is next written.
 */
export class LibraryStorage {
  private readonly _unreadable = new Map<string, string>();
  private readonly _ownerTexts: ChangedTexts;
  /** The list of imported books may lack some whose files are still there. */
  private _importsLost = false;
  private _last: Promise<unknown> = Promise.resolve();
  /** Numbers of the last change and of the last stored one. */
  private _device = { changed: 0, stored: 0 };
  private _owner = { changed: 0, stored: 0 };

  constructor(
    private readonly _preferences: Preferences,
    private readonly _localLibrary: boolean,
  ) {
    this._ownerTexts = new ChangedTexts(_preferences);
  }

  /** The last write that ended was refused: what it held lasts only until the app closes, or a later one works. */
  refused = false;

  /** The device holds less than the memory: a write was refused, or is under way. */
  get unsaved(): boolean {
    return this._device.stored < this._device.changed || this._owner.stored < this._owner.changed;
  }

  /** Resolves when every write begun so far has ended. */
  readonly idle = async (): Promise<void> => void (await this._last);

  /** Tells whether the lists were read whole, so that they name every file of the library. */
  readDevice(state: LibraryState): boolean {
    state.downloads = this._read(downloadsKey, new Map<string, string>(), decodeDownloads);
    state.entries = this._read(importsKey, [], decodeImports);
    state.guideInstalled = this._preferences.getString(guideKey) === 'true';
    // The list that took a damaged one's place doesn't know the old books.
    const isLost = (list: string) =>
      this._unreadable.has(list) || this._preferences.keys().some((key) => key.startsWith(list + copyMark));
    this._importsLost = isLost(importsKey);
    return !this._importsLost && !isLost(downloadsKey);
  }

  readOwner(owner: string): OwnerState {
    this._owner.stored = this._owner.changed;
    const personal = this._readBooks(personalKeys + owner, (_, fields) => personalForm.read(fields));
    const readings = this._localLibrary ? undefined : this._readBooks(readingKeys + owner, ReadingCacheEntry.fromJson);
    // Positions in books that a damaged list has lost stay until it is mended.
    this._ownerTexts.startWith([...(this._importsLost ? [] : personal.keys), ...(readings?.keys ?? [])]);
    const snapshot = this._read(this._groupsKey + owner, ShelfSnapshot.empty, decodeSnapshot);
    const noQueue = { pendingOps: [], batch: undefined };
    const queue = this._localLibrary ? noQueue : this._read(pendingKeys + owner, noQueue, decodePending);
    return { snapshot, ...queue, personal: personal.books, readings: readings?.books ?? new Map() };
  }

  /** Stores what has changed of the account's records, all or none, and whatever an earlier write left out. False when that is refused. */
  async save(state: LibraryState, owner: string | undefined, { device = false } = {}): Promise<boolean> {
    if (device) this._device.changed++;
    const changes = { device: this._device.changed, owner: ++this._owner.changed };
    const own = owner === undefined ? {} : this._ownerTexts.of(this._ownerParts(state, owner));
    const texts = { ...(this._device.stored < changes.device && deviceTexts(state)), ...own };
    const kept = [...this._unreadable].filter(([key]) => key in texts);
    const write = this._preferences.setAll({
      ...texts,
      ...Object.fromEntries(kept.map(([key, text]) => [`${key}${copyMark}${Date.now()}`, text])),
    });
    this._last = Promise.allSettled([this._last, write]);
    try {
      await write;
    } catch (error) {
      debugLog(`The library was not stored: ${describeError(error)}`);
      this.refused = true;
      return false;
    }
    this.refused = false;
    this._ownerTexts.confirm(own);
    for (const [key] of kept) this._unreadable.delete(key);
    this._device.stored = Math.max(this._device.stored, changes.device);
    this._owner.stored = Math.max(this._owner.stored, changes.owner);
    return true;
  }

  /** The catalogue books on the stored shelf of any account. */
  get shelvedBookIds(): ReadonlySet<string> {
    const keys = this._preferences.keys().filter((key) => key.startsWith(shelfKeys));
    const shelves = keys.map((key) => this._read(key, ShelfSnapshot.empty, decodeSnapshot));
    return new Set(shelves.flatMap(({ items }) => items.map(({ book }) => book.id)));
  }

  private get _groupsKey(): string {
    return this._localLibrary ? localGroupsKeys : shelfKeys;
  }

  private _ownerParts(state: LibraryState, owner: string): ReadonlyMap<string, StoredPart> {
    const parts = new Map<string, StoredPart>();
    const add = (key: string, value: object, toJson: () => unknown) => parts.set(key, { value, toJson });
    const { snapshot, entries, readings, pendingOps, batch } = state;
    add(this._groupsKey + owner, snapshot, () => snapshot.toJson());
    for (const entry of entries) add(`${personalKeys}${owner}.${entry.id}`, entry, () => entry.personalJson());
    if (this._localLibrary) return parts;
    for (const [id, reading] of readings) add(`${readingKeys}${owner}.${id}`, reading, () => reading.toJson());
    const queue = { pendingOps, batch };
    add(pendingKeys + owner, queue, () => encodePending(queue));
    return parts;
  }

  /** What an owner has of each book, and the keys under which it was found. */
  private _readBooks<T>(ownerKey: string, read: (id: string, fields: JsonObject) => T) {
    const readAll = (json: unknown) => objectMembersOf(json).map(([id, fields]) => [id, read(id, fields)] as const);
    const books = new Map(this._read(ownerKey, [], readAll));
    const keys = this._preferences.keys().filter((key) => key.startsWith(`${ownerKey}.`) && !key.includes(copyMark));
    for (const key of keys) {
      const id = key.slice(ownerKey.length + 1);
      const book = this._read<T | undefined>(key, undefined, (json) => read(id, requireObject(json)));
      if (book) books.set(id, book);
    }
    return { books, keys: this._preferences.get(ownerKey) === undefined ? keys : [ownerKey, ...keys] };
  }

  private _read<T>(key: string, empty: NoInfer<T>, decode: (json: unknown, skipped: () => void) => T): T {
    const text = this._preferences.getString(key);
    if (!text) return empty;
    try {
      return decode(JSON.parse(text), () => this._keep(key));
    } catch (error) {
      debugLog(`"${key}" can't be read: ${describeError(error)}`);
      this._keep(key);
      return empty;
    }
  }

  private _keep(key: string): void {
    const text = this._preferences.getString(key);
    if (text) this._unreadable.set(key, text);
  }
}

function deviceTexts(state: LibraryState): Record<string, string> {
  return {
    [downloadsKey]: JSON.stringify(Object.fromEntries(state.downloads)),
    [importsKey]: JSON.stringify(state.entries.map((entry) => entry.deviceJson())),
    ...(state.guideInstalled && { [guideKey]: 'true' }),
  };
}

function membersOf(json: unknown): [string, unknown][] {
  const object = asObject(json);
  if (!object) throw new TypeError('A list of members was expected.');
  return Object.entries(object).filter(([key]) => key !== '');
}

function objectMembersOf(json: unknown): [string, JsonObject][] {
  return membersOf(json).filter((member): member is [string, JsonObject] => asObject(member[1]) !== undefined);
}

function decodeDownloads(json: unknown): ReadonlyMap<string, string> {
  return new Map(membersOf(json).flatMap(([id, path]) => (path == null ? [] : [[id, textForm(path)]])));
}

function decodeImports(json: unknown, skipped: () => void): readonly LocalShelfEntry[] {
  if (!Array.isArray(json)) throw new TypeError('A list of books was expected.');
  const entries = objectsOf(json)
    .map(LocalShelfEntry.fromJson)
    .filter(({ id, relPath }) => id && relPath);
  if (entries.length < json.length) skipped();
  return entries;
}

function decodeSnapshot(json: unknown): ShelfSnapshot {
  return ShelfSnapshot.fromJson(Object.fromEntries(membersOf(json)));
}

function encodePending({ pendingOps, batch }: Queue): JsonObject {
  // Stored as a count, a batch can only be the head of the queue.
  const isHead = batch?.ops.every((op, index) => pendingOps[index] === op);
  return {
    idempotency_key: null,
    ...(batch && isHead && { idempotency_key: batch.key, idempotency_ops: batch.ops.length }),
    ops: pendingOps.map((op) => op.toJson()),
  };
}

function decodePending(json: unknown): Queue {
  const { ops, idempotency_key: key, idempotency_ops: count } = Object.fromEntries(membersOf(json));
  const stored = Array.isArray(ops) ? ops : [];
  const pendingOps = objectsOf(stored).map(ShelfOp.fromJson).filter(isUsable);
  const covered = pendingOps.slice(0, typeof count === 'number' ? count : largestBatch);
  // A key stands for exactly the changes that it was sent with.
  const isWhole = pendingOps.length === stored.length && covered.length > 0;
  return { pendingOps, batch: isWhole && typeof key === 'string' && key !== '' ? { key, ops: covered } : undefined };
}

function isUsable({ op, bookIds, groupId, name, clientId }: ShelfOp): boolean {
  if (op === 'create_group') return Boolean(name && clientId && groupId);
  if (op === 'rename_group') return Boolean(groupId && name?.trim());
  if (op === 'delete_group') return Boolean(groupId);
  return op !== '' && bookIds.length > 0;
}
