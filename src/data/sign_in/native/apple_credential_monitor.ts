/*
 * Checks the session's Apple credential whenever the app's lifecycle, the login or the session
 * reports a change, or Apple sends a notice. All of these run one request function, which sets a
 * mark and starts a loop unless one is running. The same mark tells a check in progress that it is
 * outdated, so it drops its result and the loop takes another round.
 */
import { withTimeLimit } from '../../../common/async/time_limit.ts';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import { appLifecycle } from '../../../platform/app_lifecycle.ts';
import {
  captureAppleCredentialCheck,
  fetchAppleCredentialContext,
  invalidateAppleCredentialSession,
} from '../../session/apple_credential.ts';
import type { LoginCoordinator } from '../login_coordinator.ts';
import type { SignInWithApplePort } from './apple_port.ts';
import { callLimit } from './native_auth_config.ts';

/** Ends a session that came from Apple once Apple no longer stands behind it. One check at a time, none during a sign-in. */
export class AppleCredentialMonitor {
  private _started = false;
  private _checkWanted = false;
  private _checking = false;

  constructor(
    private readonly _login: LoginCoordinator,
    private readonly _port: SignInWithApplePort,
    private readonly _checksEnabled: () => boolean,
  ) {}

  start(): void {
    if (this._started) return;
    this._started = true;
    for (const source of this._sources) source.addListener(this._request);
    this._request();
  }

  stop(): void {
    // With this false a running check is no longer allowed, so its result is dropped and the loop
    // ends.
    this._started = false;
    for (const source of this._sources) source.removeListener(this._request);
    this._port.onRevoked(undefined);
  }

  private get _sources() {
    return [appLifecycle, this._login, this._login.session];
  }

  private get _allowed(): boolean {
    return (
      this._started && appLifecycle.value === 'resumed' && this._checksEnabled() && !this._login.credentialCheckBusy
    );
  }

  /** Also overtakes the check that is under way. */
  private readonly _request = (): void => {
    this._checkWanted = true;
    if (!this._allowed) this._port.onRevoked(undefined);
    else if (!this._checking) void this._drain();
  };

  private async _drain(): Promise<void> {
    this._checking = true;
    while (this._checkWanted && this._allowed) {
      // Cleared before the check, so that requests made during it survive. Two of them in one
      // check lead to one further round, not two.
      this._checkWanted = false;
      // An error that escaped would leave `_checking` true and block later checks. A failed check
      // isn't repeated until something requests another.
      await this._check().catch((error: unknown) =>
        debugLog(`Apple's credential is unchecked: ${describeError(error)}`),
      );
    }
    this._checking = false;
  }

  private async _check(): Promise<void> {
    const { session } = this._login;
    const check = captureAppleCredentialCheck(session);
    const context = check && (await fetchAppleCredentialContext(session, check));
    const isCurrent = () => !this._checkWanted && this._allowed;
    if (!isCurrent()) return;
    // Listening starts before the state is asked for, so a revocation in between is still heard.
    // Without a context the listener is removed.
    this._port.onRevoked(context && this._request);
    if (!context) return;
    const state = await withTimeLimit(this._port.getCredentialState(context.userIdentifier), callLimit);
    // Only "revoked", "notFound" and "transferred" go on to end the session; an answer that can't
    // be read proves nothing.
    if (!isCurrent() || state === 'authorized' || state === 'unknown') return;
    await invalidateAppleCredentialSession(session, check, context);
  }
}
