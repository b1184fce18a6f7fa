import { ChangeNotifier } from '../../common/change_notifier.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import { ApiException } from '../api/api_exception.ts';
import type { PolicyConsent } from './policy_consent.ts';
import { isConsentDeclined } from './policy_consent.ts';

/** A refusal with its own text, or a failure of the network or the device; the page words it. */
export type ActionFailure = ApiException | 'unreachable';

export function failureOf(error: unknown): ActionFailure {
  if (error instanceof ApiException) return error;
  debugLog(`An account action failed: ${describeError(error)}`);
  return 'unreachable';
}

/** The actions of one page that signs in or changes the account: one at a time, and only while the page shows. */
export class AccountAction extends ChangeNotifier {
  private _busy = false;
  private _failure: ActionFailure | undefined;

  constructor(
    private readonly _login: { readonly consent: PolicyConsent },
    /** Whether the page is still there; a dialog above it doesn't count as its end. */
    private readonly _showing: () => boolean,
  ) {
    super();
  }

  get busy(): boolean {
    return this._busy;
  }

  /** Why the last action failed. Declined agreements are no failure to tell of. */
  get failure(): ActionFailure | undefined {
    return this._failure;
  }

  /** Never throws: gives none when the action failed, or when another is still running. */
  async run<T>(action: () => Promise<T>): Promise<T | undefined> {
    if (this._busy) return undefined;
    this._busy = true;
    this._failure = undefined;
    this.notifyListeners();
    try {
      return await this._login.consent.withPolicySource(() => !this.disposed && this._showing(), action);
    } catch (error) {
      if (!isConsentDeclined(error)) this._failure = failureOf(error);
      return undefined;
    } finally {
      this._busy = false;
      this.notifyListeners();
    }
  }

  clearFailure(): void {
    if (this._failure === undefined) return;
    this._failure = undefined;
    this.notifyListeners();
  }
}
