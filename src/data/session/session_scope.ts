import { SessionChangedException } from '../api/api_exception.ts';

/** What a scope needs of the session to tell whether it still holds. */
export interface ScopedSession {
  readonly disposed: boolean;
  readonly scope: SessionScope;
  readonly localScope: SessionScope;
}

/**
 * Whose data an operation works on. Capture it before the operation and test it after every wait:
 * `session.scope` for what belongs to the account, `session.localScope` for what belongs to the device's reader.
 */
export class SessionScope {
  constructor(
    /** The account's or the local owner's id, under which data is filed; none before there is an account. */
    readonly userId: string | undefined,
    readonly epoch: number,
    readonly local: boolean,
  ) {}

  isCurrent(session: ScopedSession): boolean {
    if (session.disposed) return false;
    const current = this.local ? session.localScope : session.scope;
    return current.userId === this.userId && current.epoch === this.epoch;
  }

  /** Throws a `SessionChangedException` unless the scope is current. */
  check(session: ScopedSession): void {
    if (!this.isCurrent(session)) throw new SessionChangedException();
  }
}
