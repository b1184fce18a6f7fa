import { ApiException, SessionChangedException } from '../api/api_exception.ts';
import { PolicyVersions } from '../settings/policy_versions.ts';
import type { AuthCapabilities } from './auth_capabilities.ts';
import type { CapabilityCache } from './capability_cache.ts';
import type { SignInSetup } from './sign_in_setup.ts';

const declined = 'policy_consent_cancelled';

/** The reader has said no to the updated agreements, and needs no message about it. */
export function isConsentDeclined(error: unknown): boolean {
  return error instanceof ApiException && error.reason === declined;
}

/** Sees that no step of a sign-in or an account change goes out under agreements that the reader has not accepted. */
export class PolicyConsent {
  private _promptOpen = false;
  private _isScreenThere: (() => boolean) | undefined;

  constructor(
    private readonly _setup: SignInSetup,
    private readonly _cache: CapabilityCache,
  ) {}

  currentCapabilities(): Promise<AuthCapabilities> {
    return this._setup.privacyConsent ? this._cache.refresh() : this._cache.load();
  }

  isRequired(capabilities: AuthCapabilities): boolean {
    const consent = this._setup.privacyConsent;
    return consent !== undefined && !consent.acceptedVersions?.covers(versionsOf(capabilities));
  }

  /** Runs one account operation for a screen; `isThere` tells whether that screen can still be asked. */
  async withPolicySource<T>(isThere: () => boolean, action: () => Promise<T>): Promise<T> {
    // A closed screen's last request may still be out; that need not hold up the next screen.
    if (this._isScreenThere?.()) throw new ApiException(-1, '账号操作正在进行，请稍候');
    if (!isThere()) throw new SessionChangedException();
    this._isScreenThere = isThere;
    try {
      return await action();
    } finally {
      if (this._isScreenThere === isThere) this._isScreenThere = undefined;
    }
  }

  async ensureCurrent(check: () => void): Promise<void> {
    check();
    if (this._setup.privacyConsent) await this.ensure(await this._cache.refresh(), check);
  }

  /** `check` throws when the operation has been overtaken. */
  async ensure(capabilities: AuthCapabilities, check: () => void): Promise<void> {
    const recheck = () => {
      check();
      if (this._isScreenThere && !this._isScreenThere()) throw new SessionChangedException();
    };
    recheck();
    const { privacyConsent: consent, policyUpdatePresenter: present } = this._setup;
    if (!consent) return;
    if (!consent.given) throw new ApiException(-1, '请先阅读并同意隐私政策');
    const required = versionsOf(capabilities);
    if (!required.valid) throw new ApiException(-1, '暂时无法获取现行协议，请稍后重试');
    if (!this.isRequired(capabilities)) return;
    if (this._promptOpen || !present) throw new ApiException(-1, '请重新阅读并同意现行用户协议和隐私政策');

    const checkUnchanged = async () => {
      const newest = await this._cache.refresh();
      recheck();
      if (!versionsOf(newest).equals(required)) throw new ApiException(-1, '协议再次更新，请重新阅读后继续');
    };
    this._promptOpen = true;
    try {
      const accepted = await present(required, recheck);
      recheck();
      if (!accepted) throw new ApiException(-1, '协议确认已取消', { reason: declined });
      await checkUnchanged();
      const stored = await consent.acceptUpdated(required).then(
        () => true,
        () => false,
      );
      recheck();
      if (!stored) throw new ApiException(-1, '同意记录保存失败，请重试');
      await checkUnchanged();
      if (this.isRequired(capabilities)) throw new ApiException(-1, '请重新阅读并同意现行协议');
    } finally {
      this._promptOpen = false;
    }
  }
}

function versionsOf({ privacyVersion, termsVersion }: AuthCapabilities): PolicyVersions {
  return new PolicyVersions(privacyVersion, termsVersion);
}
