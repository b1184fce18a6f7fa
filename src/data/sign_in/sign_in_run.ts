import { SessionChangedException } from '../api/api_exception.ts';
import type { LoginDevice } from '../session/login_devices.ts';
import type { LoginDecision } from '../session/login_requests.ts';
import type { LoginSessionOperation, SessionManager } from '../session/session_manager.ts';
import type { SessionScope } from '../session/session_scope.ts';
import type { TokenRequest } from '../session/token_request.ts';
import type { AuthAttempt } from './auth_replies.ts';
import type { PolicyConsent } from './policy_consent.ts';
import type { AuthCaller } from './sign_in_calls.ts';

/** Asks whether to enter the account that the hint names, leaving the present one's data behind. */
export type ConfirmSwitch = (displayHint: string) => Promise<boolean>;

/** Asks which device to sign out; none gives the sign-in up. */
export type DeviceSelector = (devices: readonly LoginDevice[]) => Promise<string | undefined>;

export type WorkingPhase = 'checking' | 'authorizing' | 'verifying' | 'confirmation' | 'completing';

/** The two ways in which it can be unknown who is signed in. */
export type PendingSignIn =
  /** A request that can sign in is out, and the service has not answered. No decision: a password led to it. */
  | { readonly step: 'sent'; readonly request: TokenRequest; readonly decision: LoginDecision | undefined }
  /** The session holds the new tokens, and the service has not confirmed their account. */
  | { readonly step: 'installed'; readonly scope: SessionScope };

/** What a run needs of its coordinator. */
export interface RunHost {
  readonly session: SessionManager;
  readonly consent: PolicyConsent;
  readonly deviceSelector: () => DeviceSelector | undefined;
  readonly closeNative: () => Promise<void>;
  readonly enter: (phase: WorkingPhase) => void;
}

/** One try to sign in, from the first tap to its end; an SMS code and its verification are one run. */
export class SignInRun implements AuthCaller {
  readonly session: SessionManager;
  readonly consent: PolicyConsent;
  smsCode: { readonly attempt: AuthAttempt; readonly phone: string } | undefined;
  pending: PendingSignIn | undefined;
  private _operation: LoginSessionOperation | undefined;
  private _state: 'active' | 'detached' | 'ended' = 'active';

  constructor(
    readonly host: RunHost,
    /** The account that the run must end with, when it verifies the present one again. */
    readonly expectedUserId?: string,
  ) {
    this.session = host.session;
    this.consent = host.consent;
  }

  get active(): boolean {
    return this._state === 'active';
  }

  /** Whether the session is still the one that the run works on. */
  get sessionHolds(): boolean {
    const scope = this.pending?.step === 'installed' ? this.pending.scope : this._operation?.scope;
    return scope?.isCurrent(this.session) ?? false;
  }

  /** Takes the session's login operation; again when the session has become a new guest's. */
  async open(): Promise<void> {
    const operation = await this.session.beginLoginOperation(() => this.active);
    this._operation = operation;
    if (!this.active) this.session.cancelLoginOperation(operation);
    this.check();
  }

  readonly check = (): LoginSessionOperation => {
    if (!this.active || !this._operation) throw new SessionChangedException();
    this.session.checkLoginOperation(this._operation);
    return this._operation;
  };

  enter(phase: WorkingPhase): void {
    if (this.active) this.host.enter(phase);
  }

  /** Its page is gone. What is pending stays, but no longer keeps the session from renewing itself. */
  setDetached(detached: boolean): void {
    this._state = detached ? 'detached' : 'active';
    if (this._operation && this.pending?.step === 'sent') this.session.setLoginOperationIdle(this._operation, detached);
  }

  end(): void {
    this._state = 'ended';
    if (this._operation) this.session.cancelLoginOperation(this._operation);
  }
}
