import { debugLog, describeError } from '../../common/debug_log.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { asObject, objectsOf, textForm } from '../../common/json_values.ts';
import type { Preferences } from '../../platform/preferences.ts';
import { ShelfOp, ShelfSnapshot } from '../library_models.ts';
import { largestBatch, type LibraryState, type OwnerState } from './library_state.ts';
import { LocalShelfEntry, type PersonalFields, readPersonal } from './local_shelf_entry.ts';
import { ReadingCacheEntry } from './reading_cache_entry.ts';

const downloadsKey = 'vuna.downloads.v1';
const importsKey = 'vuna.local_shelf.v2';
const guideKey = 'vuna.user_guide.installed.v1';
const shelfKeys = 'vuna.shelf.cache.v2.';
const localGroupsKeys = 'vuna.reader.groups.v1.';
const pendingKeys = 'vuna.shelf.pending.v2.';
const personalKeys = 'vuna.import.reading.v1.';
const readingKeys = 'vuna.reading.v2.';
/** After it comes the time at which a copy was made. */
const copyMark = '.unreadable.';

type Texts = Record<string, string>;

/**
 * The library's records on the device: one set for all accounts, one for each. What can't be read counts as empty;
 * its text is kept beside its key when the key is next written.
 */
export class LibraryStorage {
  private readonly _unreadable = new Map<string, string>();
  private _importsLost = false;
  private _last: Promise<unknown> = Promise.resolve();
  /** Numbers of the last change and of the last stored one. */
  private _device = { changed: 0, stored: 0 };
  private _owner = { changed: 0, stored: 0 };

  constructor(
    private readonly _preferences: Preferences,
    private readonly _localLibrary: boolean,
  ) {}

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
    this._importsLost = this._unreadable.has(importsKey);
    // The list that took a damaged one's place doesn't know the old books, whose files are still there.
    const lists = [downloadsKey, importsKey];
    const hasCopy = this._preferences.keys().some((key) => lists.some((list) => key.startsWith(list + copyMark)));
    return !hasCopy && !lists.some((list) => this._unreadable.has(list));
  }

  readOwner(owner: string): OwnerState {
    this._owner.stored = this._owner.changed;
    const personal = this._read(personalKeys + owner, new Map<string, PersonalFields>(), decodePersonal);
    // The next write knows only the books that are still listed.
    if (this._importsLost) this._keep(personalKeys + owner);
    const own = { snapshot: this._read(this._groupsKey + owner, ShelfSnapshot.empty, decodeSnapshot), personal };
    if (this._localLibrary) return { ...own, pendingOps: [], batch: undefined, readings: new Map() };
    return {
      ...own,
      ...this._read(pendingKeys + owner, { pendingOps: [], batch: undefined }, decodePending),
      readings: this._read(readingKeys + owner, new Map<string, ReadingCacheEntry>(), decodeReadings),
    };
  }

  /** Stores the account's records, all or none, and whatever an earlier write left out. False when that is refused. */
  async save(state: LibraryState, owner: string | undefined, { device = false } = {}): Promise<boolean> {
    if (device) this._device.changed++;
    const changes = { device: this._device.changed, owner: ++this._owner.changed };
    const texts: Texts = {
      ...(this._device.stored < changes.device && deviceTexts(state)),
      ...(owner !== undefined && this._ownerTexts(state, owner)),
    };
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
      return false;
    }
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

  private _ownerTexts(state: LibraryState, owner: string): Texts {
    const personal = state.entries.map((entry) => [entry.id, entry.personalJson()]);
    const texts: Texts = {
      [this._groupsKey + owner]: JSON.stringify(state.snapshot.toJson()),
      [personalKeys + owner]: JSON.stringify(Object.fromEntries(personal)),
    };
    if (this._localLibrary) return texts;
    const { batch, pendingOps } = state;
    const readings = Array.from(state.readings, ([id, reading]) => [id, reading.toJson()]);
    texts[pendingKeys + owner] = JSON.stringify({
      idempotency_key: batch?.key ?? null,
      ...(batch && { idempotency_ops: batch.count }),
      ops: pendingOps.map((op) => op.toJson()),
    });
    texts[readingKeys + owner] = JSON.stringify(Object.fromEntries(readings));
    return texts;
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

function deviceTexts(state: LibraryState): Texts {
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

function decodePersonal(json: unknown): ReadonlyMap<string, PersonalFields> {
  return new Map(objectMembersOf(json).map(([id, fields]) => [id, readPersonal(fields)]));
}

function decodeSnapshot(json: unknown): ShelfSnapshot {
  return ShelfSnapshot.fromJson(Object.fromEntries(membersOf(json)));
}

function decodeReadings(json: unknown): ReadonlyMap<string, ReadingCacheEntry> {
  return new Map(objectMembersOf(json).map(([id, fields]) => [id, ReadingCacheEntry.fromJson(id, fields)]));
}

function decodePending(json: unknown): Pick<OwnerState, 'pendingOps' | 'batch'> {
  const { ops, idempotency_key: key, idempotency_ops: count } = Object.fromEntries(membersOf(json));
  const stored = Array.isArray(ops) ? ops : [];
  const pendingOps = objectsOf(stored).map(ShelfOp.fromJson).filter(isUsable);
  const covered = Math.min(typeof count === 'number' ? count : largestBatch, pendingOps.length);
  // A key stands for exactly the changes that it was sent with.
  const isWhole = pendingOps.length === stored.length && covered > 0;
  return { pendingOps, batch: isWhole && typeof key === 'string' && key !== '' ? { key, count: covered } : undefined };
}

function isUsable({ op, bookIds, groupId, name, clientId }: ShelfOp): boolean {
  if (op === 'create_group') return Boolean(name && clientId && groupId);
  if (op === 'rename_group') return Boolean(groupId && name?.trim());
  if (op === 'delete_group') return Boolean(groupId);
  return op !== '' && bookIds.length > 0;
}
