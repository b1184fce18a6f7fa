import { KeyedQueue } from '../../common/async/keyed_queue.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import { StateError } from '../../common/errors.ts';
import { recordOf } from '../../common/record_of.ts';
import type { DeviceStorage } from '../../platform/storage/device_storage.ts';
import type { Preferences } from '../../platform/storage/preferences.ts';
import type { RecordChanges, Records } from '../../platform/storage/records.ts';
import { ApiException } from '../api/api_exception.ts';
import { serviceCode } from '../api/service_code.ts';
import type { SessionManager } from '../session/session_manager.ts';
import type { SessionScope } from '../session/session_scope.ts';

/** The learning stores keep lists that grow among the records, and what must be read at once among the preferences. */
export type RecordStorage = Pick<DeviceStorage, 'preferences' | 'records'>;

/** One for the whole app: each screen has stores of its own, over the same records. */
const steps = new KeyedQueue();

/** Whose records an operation works on: captured when it begins, tested when it ends. */
export class RecordOwner {
  /** Whoever reads without a session. */
  static readonly offline = new RecordOwner('offline');

  private constructor(
    readonly id: string,
    private readonly _session?: SessionManager,
    readonly scope?: SessionScope,
  ) {}

  /** The device's reader. */
  static async ofDevice(session: SessionManager | undefined): Promise<RecordOwner> {
    return session ? RecordOwner._capture(session, () => session.localScope) : RecordOwner.offline;
  }

  /** The account at the service. */
  static async ofAccount(session: SessionManager): Promise<RecordOwner> {
    return RecordOwner._capture(session, () => session.scope);
  }

  /** Whoever a scope captured earlier names; undefined when it names nobody. */
  static of(session: SessionManager, scope: SessionScope): RecordOwner | undefined {
    if (scope.userId === undefined) return undefined;
    session.accountData.awaitWriter(steps.idle);
    return new RecordOwner(scope.userId, session, scope);
  }

  private static async _capture(session: SessionManager, scope: () => SessionScope): Promise<RecordOwner> {
    if (scope().userId === undefined) await session.restore();
    const owner = RecordOwner.of(session, scope());
    if (!owner) throw new ApiException(serviceCode.notSignedIn, '请先恢复账号');
    return owner;
  }

  /** Throws a `SessionChangedException` once the account has changed. */
  check(): void {
    if (this.scope) this.scope.check(this._session!);
  }

  /**
   * Reads or changes the records of an area, after all earlier steps there. A change that has begun is stored although
   * the account changes meanwhile; the caller then gets the exception in place of the result.
   */
  async run<T>(area: string, step: () => Promise<T>): Promise<T> {
    const result = await steps.run([`${area} ${this.id}`], () => {
      this._session?.accountData.checkNotDeleted(this.id);
      return step();
    });
    this.check();
    return result;
  }
}

/**
 * As `storeRecords`, for preferences that must not hold for this run alone: after a refusal the old ones are back, and
 * whoever needs the new ones tries again.
 */
export async function storePreferences(
  preferences: Preferences,
  changes: Parameters<Preferences['setAll']>[0],
  refusal: string,
): Promise<void> {
  const before = recordOf(Object.keys(changes), (key) => preferences.get(key));
  try {
    await preferences.setAll(changes);
  } catch (error) {
    preferences.setAll(before).catch(() => {});
    throw new StateError(refusal, { cause: error });
  }
}

/** Stores all changes or none; what a refusal is called is Chinese only, as all the stores' own messages. */
export async function storeRecords(records: Records, changes: RecordChanges, refusal: string): Promise<void> {
  try {
    await records.setAll(changes);
  } catch (error) {
    debugLog(`${refusal}: ${describeError(error)}`);
    throw new StateError(refusal, { cause: error });
  }
}
