import type { DBSchema, IDBPDatabase, IDBPTransaction } from 'idb';
import { openDB } from 'idb';
import { ValueNotifier } from '../../common/change_notifier.ts';
import { logFailure } from '../../common/debug_log.ts';
import { StateError } from '../../common/errors.ts';
import type { PreferenceValue } from './preferences.ts';

/** A value, the mark of a removed one, or many that have rested for long. */
export type StoredPreference = PreferenceValue | null | ReadonlyMap<string, PreferenceValue>;

interface Schema extends DBSchema {
  preferences: { key: string; value: StoredPreference };
  records: { key: string; value: string };
  secrets: { key: string; value: { iv: Uint8Array<ArrayBuffer>; data: ArrayBuffer } };
  keys: { key: string; value: CryptoKey };
  files: { key: [name: string, length: number]; value: ArrayBuffer };
}

const stores = ['preferences', 'records', 'secrets', 'keys', 'files'] as const;

type StoreName = (typeof stores)[number];
type Connection = IDBPDatabase<Schema>;
type Step<Name extends StoreName, Mode extends IDBTransactionMode, T> = (
  store: IDBPTransaction<Schema, [Name], Mode>['store'],
) => Promise<T>;

/** The one owner of the connection. Browsers close it on a full device and while the app rests; it is opened again. */
export class WebDatabase {
  /** The browser has refused the last write. */
  readonly refused = new ValueNotifier(false);
  private _connection: Connection | undefined;
  private _opening: Promise<Connection> | undefined;
  /** A newer version of the app has changed the stores; this window has lost its data to it. */
  private _superseded = false;
  private _writes = 0;

  private constructor(
    private readonly _mayChange: () => boolean,
    private readonly _onBlocked: () => void,
  ) {}

  /** `onBlocked`: a window with an older version doesn't let go, and the opening waits until it does. */
  static async open(mayChange: () => boolean, onBlocked: () => void): Promise<WebDatabase> {
    const database = new WebDatabase(mayChange, onBlocked);
    await database._open();
    return database;
  }

  read<Name extends StoreName, T>(name: Name, step: Step<Name, 'readonly', T>): Promise<T> {
    return this._use((connection) => {
      const transaction = connection.transaction(name);
      transaction.done.catch(() => {});
      return step(transaction.store);
    });
  }

  /** What the step writes is stored together or not at all. Writes to a store take place in the order of the calls. */
  async write<Name extends StoreName, T>(name: Name, step: Step<Name, 'readwrite', T>): Promise<T> {
    const turn = ++this._writes;
    try {
      const result = await this._use(
        // Notes live here, so wait for the disk.
        (connection) => complete(connection.transaction(name, 'readwrite', { durability: 'strict' }), step),
        // Repeated after a later write, it would undo that one.
        () => turn === this._writes,
      );
      this.refused.value = false;
      return result;
    } catch (error) {
      this.refused.value = true;
      throw error;
    }
  }

  /** Stores all changes, or none of them; undefined removes the key. */
  async storeTogether<Name extends Exclude<StoreName, 'files'>>(
    name: Name,
    changes: Readonly<Record<string, Schema[Name]['value'] | undefined>>,
  ): Promise<void> {
    await this.write(name, (store) => {
      const requests = Object.entries(changes).map(([key, value]) =>
        value === undefined ? store.delete(key) : store.put(value, key),
      );
      // By itself it would commit once the requests are answered, and a page that is being left doesn't get that far.
      store.transaction.commit();
      return Promise.all(requests);
    });
  }

  /** `begin` throws at once where its transaction can't start. Not async: steps must keep their order. */
  private _use<T>(begin: (connection: Connection) => Promise<T>, mayRepeat = () => true): Promise<T> {
    const connection = this._connection;
    if (!connection) return this._reopen().then(begin);
    const repeat = (error: unknown, allowed: boolean) => {
      if (isLost(error)) this._forget(connection);
      return isLost(error) && allowed ? this._use(begin, () => false) : Promise.reject(error);
    };
    try {
      return begin(connection).catch((error) => repeat(error, mayRepeat()));
    } catch (error) {
      return repeat(error, true);
    }
  }

  private _reopen(): Promise<Connection> {
    if (this._superseded || !this._mayChange()) return Promise.reject(new StateError('Vuna 已在另一个窗口打开'));
    return (this._opening ??= this._open()
      .catch(loadAnewIfTold)
      .finally(() => (this._opening = undefined)));
  }

  /** A window that may change nothing gets the stores as they are: new ones would be taken from the window that has them. */
  private async _open(): Promise<Connection> {
    const opening = openDB<Schema>('vuna', this._mayChange() ? 3 : undefined, {
      upgrade(database) {
        for (const name of stores) if (!database.objectStoreNames.contains(name)) database.createObjectStore(name);
      },
      blocked: this._onBlocked,
      blocking: (_current, _blocked, event) => {
        this._superseded = true;
        (event.target as IDBDatabase).close();
      },
      // At once, should the page have to be loaded anew: before the reader has begun anything.
      terminated: () => void this._reopen().catch(logFailure('The database is closed')),
    });
    return (this._connection = await opening);
  }

  private _forget(connection: Connection): void {
    connection.close();
    if (this._connection === connection) this._connection = undefined;
  }
}

/**
 * iPhones may end the process that stores for Safari while the app rests. It connects no page again that has lost it, and
 * asks for a reload; what waits for the database gets it there.
 */
function loadAnewIfTold(error: unknown): Promise<never> {
  if (!/refresh the page/i.test(String(error))) throw error;
  location.reload();
  return new Promise(() => {});
}

/** A closed connection starts no transaction; one that iPhones have cut off fails for an unknown reason. */
function isLost(error: unknown): boolean {
  return error instanceof DOMException && ['InvalidStateError', 'UnknownError'].includes(error.name);
}

async function complete<Name extends StoreName, T>(
  transaction: IDBPTransaction<Schema, [Name], 'readwrite'>,
  step: Step<Name, 'readwrite', T>,
): Promise<T> {
  try {
    const [result] = await Promise.all([step(transaction.store), transaction.done]);
    return result;
  } catch (error) {
    abort(transaction);
    throw error;
  }
}

/** A value that can't be stored is refused before the transaction knows of it; the others must not stay. */
function abort(transaction: { abort(): void; done: Promise<void> }): void {
  transaction.done.catch(() => {});
  try {
    transaction.abort();
  } catch {
    // It has ended already.
  }
}
