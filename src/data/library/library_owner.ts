import { StateError } from '../../common/errors.ts';
import { ApiException } from '../api/api_exception.ts';
import { serviceCode } from '../api/service_code.ts';
import type { SessionManager } from '../session/session_manager.ts';
import type { SessionScope } from '../session/session_scope.ts';

/** Work begun for one owner; test it after every wait, for the account may have changed meanwhile. */
export interface LibraryOperation {
  readonly isCurrent: boolean;
  /** Throws when the account has changed. */
  check(): void;
}

interface OwnerEvents {
  /** Loads the records of another owner, or of none. */
  readonly load: (owner: string | undefined) => void;
  /** Finishes the restore; it never fails. */
  readonly complete: () => Promise<void>;
  readonly restored: () => void;
}

/** Follows the session: whose library is loaded, and whether it is restored. */
export class LibraryOwner {
  private _session: SessionManager | undefined;
  private _scope: SessionScope | undefined;
  private _generation = 0;
  private _restored = false;
  private _restoring: Promise<void> = Promise.resolve();

  constructor(private readonly _events: OwnerEvents) {}

  get id(): string | undefined {
    return this._scope?.userId;
  }

  /** Rises whenever another owner, or the same one anew, is loaded. */
  get generation(): number {
    return this._generation;
  }

  get isRestored(): boolean {
    return this._restored;
  }

  bind(session: SessionManager): void {
    this._session?.removeListener(this._follow);
    this._session = session;
    session.addListener(this._follow);
    this._follow();
  }

  dispose(): void {
    this._session?.removeListener(this._follow);
    this._session = undefined;
    this._turnTo(undefined);
  }

  /** Without a service, a new device has no account and so no library. */
  async seekAccount(): Promise<void> {
    await this._session?.warmup();
  }

  /** Begins an operation on the present owner's library, once it is restored. */
  async begin(): Promise<LibraryOperation> {
    if (this.id === undefined) throw new StateError('LibraryController 尚未 restore');
    const operation = this.operation();
    await this._restoring;
    operation.check();
    return operation;
  }

  /** As `begin`, without waiting. */
  operation(): LibraryOperation {
    const { _generation: generation, _session: session, _scope: scope } = this;
    const isCurrent = () => generation === this._generation && session !== undefined && scope!.isCurrent(session);
    return {
      get isCurrent() {
        return isCurrent();
      },
      check() {
        if (!isCurrent()) throw new ApiException(serviceCode.sessionChanged, '会话已变更，请重新操作');
      },
    };
  }

  private readonly _follow = (): void => {
    const next = this._session!.localScope;
    const isOther = next.userId !== this.id || (this._scope !== undefined && next.epoch !== this._scope.epoch);
    if (isOther) this._turnTo(next.userId === undefined ? undefined : next);
  };

  private _turnTo(scope: SessionScope | undefined): void {
    this._generation++;
    this._restored = false;
    this._scope = scope;
    this._events.load(scope?.userId);
    if (scope) this._restoring = this._restore(this.operation());
  }

  private async _restore(operation: LibraryOperation): Promise<void> {
    await this._events.complete();
    if (!operation.isCurrent) return;
    this._restored = true;
    this._events.restored();
  }
}
