/*
 * Proves the identity of the signed-in reader, or a new one to bind, and carries out the account
 * change that needs it. A step opens an attempt, obtains a credential (a password, an SMS code or
 * a native page's answer) and has it verified, which gives an `IdentityTicket`. `proof` exchanges
 * a re-verification ticket for the word that `write` can carry in its body. The steps share one
 * lease and one session operation, taken by the first step and given up by `close`. `check` is
 * repeated after waits, because the session may have changed meanwhile.
 */
import { withTimeLimit } from '../../common/async/time_limit.ts';
import { logFailure } from '../../common/debug_log.ts';
import { FormatError } from '../../common/errors.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { ApiException, SessionChangedException } from '../api/api_exception.ts';
import type { HttpRequest } from '../api/http_client.ts';
import { serviceCode } from '../api/service_code.ts';
import { fetchMe } from '../session/account_calls.ts';
import { AuthIdentities } from '../session/auth_identities.ts';
import { identityFlowRequest, loginFlowRequest } from '../session/login_requests.ts';
import { isSecret, timeOf } from '../session/reply_fields.ts';
import type { LoginSessionOperation, SessionManager } from '../session/session_manager.ts';
import { hasExpired } from '../session/token_request.ts';
import type { AuthCredential, AuthProvider } from './auth_provider.ts';
import type { AuthAttempt } from './auth_replies.ts';
import { IdentityTicket } from './auth_replies.ts';
import { type IdentityLease, LoginCoordinator } from './login_coordinator.ts';
import type { PolicyConsent } from './policy_consent.ts';
import type { AuthCaller } from './sign_in_calls.ts';
import {
  authorizationLimit,
  checkPhone,
  checkResendTime,
  echoesState,
  hasItsFields,
  isSmsCode,
  openAttempt,
  prepareAttempt,
  requestCode,
  verifyAttempt,
} from './sign_in_calls.ts';

/** Proving who the signed-in reader is, or proving a new identity. */
export type IdentityPurpose = 'reauth' | 'bind';

export type IdentityOperation =
  | 'revoke_device'
  | 'logout_other_devices'
  | 'change_phone'
  | 'set_password'
  | 'change_password'
  | 'delete_account'
  | 'bind_identity';

/** For signing devices out: which one, and the version of the list that the reader saw. */
export interface DeviceTarget {
  readonly targetDeviceId?: string;
  readonly deviceVersion?: number;
}

/**
 * What a code was sent for; `phone` is undefined for the account's own number. A code is accepted
 * only for the same purpose and operation.
 */
interface SentCode {
  readonly attempt: AuthAttempt;
  readonly phone: string | undefined;
  readonly purpose: IdentityPurpose;
  readonly operation: IdentityOperation;
}

const cancelledReason = 'authorization_cancelled';

/** The reader backed out of the carrier's, WeChat's or Apple's page. */
export function isAuthorizationCancelled(error: unknown): boolean {
  // Other errors here have the code -1 too, so only the reason tells a cancellation apart.
  return error instanceof ApiException && error.reason === cancelledReason;
}

/** One re-verification or binding of the signed-in account. It holds the session from `begin` until `close`. */
export class IdentityCoordinator implements AuthCaller {
  readonly login: LoginCoordinator;
  readonly consent: PolicyConsent;
  private _lease: IdentityLease | undefined;
  private _operation: LoginSessionOperation | undefined;
  /** The last code sent to the account's own number, and to one that was typed. */
  private readonly _codes = new Map<'own' | 'typed', SentCode>();
  /**
   * By number, with undefined for the account's own. Kept apart from `_codes`, as the waiting time
   * goes on when a code has been dropped.
   */
  private readonly _resendAt = new Map<string | undefined, number>();
  private _running = false;
  /**
   * Never set back, so a closed coordinator can't be used again; a new flow needs a new one.
   */
  private _closing = false;

  constructor(
    readonly session: SessionManager,
    private readonly _target: DeviceTarget = {},
  ) {
    this.login = LoginCoordinator.forSession(session);
    this.consent = this.login.consent;
  }

  /** Throws unless the flow is usable; gives the operation that the session's account calls ask for. */
  readonly check = (): LoginSessionOperation => {
    if (!this._operation || this.session.status !== 'authed') throw new SessionChangedException();
    this.session.checkLoginOperation(this._operation);
    return this._operation;
  };

  async begin(): Promise<void> {
    // A repeated call takes no second lease. After `close` there is no operation, so `check`
    // throws.
    if (this._operation || this._closing) return void this.check();
    this._lease = await this.login.leaseIdentities();
    try {
      // The callback tells the session whether the flow is still wanted; it gives false as soon as
      // `close` has started.
      this._operation = await this.session.beginLoginOperation(() => !this._closing);
      this.check();
    } catch (error) {
      // Gives back what was taken, so a failed start doesn't block later flows. A failed release
      // is only logged, and the caller gets the error that caused it.
      this._dropOperation();
      await this._lease.release().catch(logFailure('A native page stays open'));
      throw error;
    }
  }

  /** When a native page won't close, this fails and the flow keeps the session until a later try works. */
  async close(): Promise<void> {
    // Set before anything is released, so a step still under way can't begin the flow anew. The
    // lease is kept after a failure, which lets a second call try its release again.
    this._closing = true;
    this._dropOperation();
    this._codes.clear();
    this._resendAt.clear();
    await this._lease?.release();
  }

  authenticate(
    provider: AuthProvider,
    purpose: IdentityPurpose,
    operation: IdentityOperation,
    password = '',
  ): Promise<IdentityTicket> {
    return this._run(async () => {
      // A password can only re-verify the account, not be bound, and an empty one is refused
      // before an attempt is opened.
      if (provider === 'password' && (purpose !== 'reauth' || !password))
        throw new ApiException(-1, '请输入当前账号密码');
      const attempt = await this._create(provider, purpose, operation);
      const credential =
        provider === 'password' ? { provider, fields: { password } } : await this._authorize(provider, attempt);
      return this._verify(attempt, credential, purpose);
    });
  }

  /** Gives the seconds until that number may be sent another code. */
  sendSms(phone: string, purpose: IdentityPurpose, operation: IdentityOperation): Promise<number> {
    return this._run(() => {
      checkPhone(phone);
      return this._sendCode(phone, purpose, operation);
    });
  }

  verifySms(
    code: string,
    purpose: IdentityPurpose,
    operation: IdentityOperation,
    phone: string,
  ): Promise<IdentityTicket> {
    return this._run(() => {
      const sent = this._codes.get('typed');
      // With no code sent, `sent?.phone` is undefined and differs from `phone`, so that case ends
      // here too. A code sent to bind a number can't serve another number or operation.
      if (sent?.phone !== phone || sent.purpose !== purpose || sent.operation !== operation || !isSmsCode(code)) {
        throw new ApiException(serviceCode.attemptExpired, '请获取验证码并输入6位验证码');
      }
      return this._verify(sent.attempt, { provider: 'phoneSms', fields: { phone, code } }, purpose);
    });
  }

  sendCurrentSms(operation: IdentityOperation): Promise<number> {
    return this._run(() => {
      // Refused before any request: the account's own number serves only these three operations.
      if (!['change_phone', 'set_password', 'change_password'].includes(operation)) {
        throw new ApiException(-1, '当前操作不支持短信验证');
      }
      return this._sendCode(undefined, 'reauth', operation);
    });
  }

  verifyCurrentSms(code: string, operation: IdentityOperation): Promise<IdentityTicket> {
    return this._run(() => {
      const sent = this._codes.get('own');
      if (sent?.operation !== operation || !isSmsCode(code)) {
        throw new ApiException(serviceCode.attemptExpired, '请获取当前手机号验证码并输入6位验证码');
      }
      // The number isn't among the fields here, so the check is told to expect `code` alone.
      return this._verify(sent.attempt, { provider: 'phoneSms', fields: { code } }, 'reauth', ['code']);
    });
  }

  /** Exchanges a ticket for the proof that one write of this operation carries. */
  async proof(ticket: IdentityTicket, operation: IdentityOperation): Promise<string> {
    const { session, check } = this;
    await this.consent.ensureCurrent(check);
    const { disposition, expiresAt } = ticket.verification;
    // A ticket from binding has 'bind_current' and gets no proof; an expired one is refused
    // without asking the service.
    if (disposition !== 'reauth_current' || hasExpired(session, expiresAt))
      throw new ApiException(serviceCode.unproven, '认证凭据已过期');
    const reply = await loginFlowRequest(session, check(), '/auth/reauth/complete', ticket.body);
    const [proof, until] = [reply['reauth_proof'], timeOf(reply['expires_at'])];
    // `check` runs again after the request, and the reply must name this user and this session, so
    // a proof can't pass from one account or sign-in to another.
    const isOurs = reply['user_id'] === check().scope.userId && reply['session_id'] === session.tokens?.pair.sessionId;
    if (!isSecret(proof) || !isOurs || reply['operation'] !== operation || !until || hasExpired(session, until)) {
      throw new ApiException(serviceCode.unproven, '近期认证结果不匹配或已过期');
    }
    return proof;
  }

  /** Changes the account's identities. It is done once its reply is read, whatever becomes of the profile's refresh. */
  async write(path: string, method: HttpRequest['method'], body: JsonObject): Promise<AuthIdentities> {
    // The reply is read before the profile is fetched. From then on a failed fetch is only logged,
    // since the change has already been made.
    const identities = AuthIdentities.fromJson(
      await identityFlowRequest(this.session, this.check(), { method, path, body }),
    );
    await fetchMe(this.session).catch(logFailure('The profile is stale'));
    // If the session has changed during the fetch, the identities aren't handed to the caller.
    this.check();
    return identities;
  }

  /**
   * Steps don't queue: a second one is refused while the first runs. It also begins the flow when
   * needed; `proof` and `write` don't pass through here and need one already begun.
   */
  private async _run<T>(step: () => Promise<T>): Promise<T> {
    if (this._running) throw new ApiException(-1, '认证正在进行，请稍候');
    this._running = true;
    try {
      await this.begin();
      return await step();
    } finally {
      this._running = false;
    }
  }

  private async _create(
    provider: AuthProvider,
    purpose: IdentityPurpose,
    operation: IdentityOperation,
  ): Promise<AuthAttempt> {
    await prepareAttempt(this, provider, '此认证方式暂未开通，请选择已绑定的其他方式');
    const { targetDeviceId, deviceVersion } = this._target;
    // A condition that is false spreads nothing. 'revoke_device' with version 3 sends the
    // operation, the device and `device_version: 3`; 'logout_other_devices' sends no device;
    // 'set_password' sends the operation alone.
    const what = {
      operation,
      ...(operation === 'revoke_device' && { target_device_id: targetDeviceId, device_version: deviceVersion }),
      ...(operation === 'logout_other_devices' && { device_version: deviceVersion }),
    };
    // For 'bind' only the purpose is sent; the operation counts just in the flow's own checks.
    const attempt = await openAttempt(this, provider, { purpose, ...(purpose === 'reauth' && what) });
    if (hasExpired(this.session, attempt.expiresAt))
      throw new ApiException(serviceCode.attemptExpired, '认证已过期，请重试');
    return attempt;
  }

  private async _sendCode(
    phone: string | undefined,
    purpose: IdentityPurpose,
    operation: IdentityOperation,
  ): Promise<number> {
    const slot = phone === undefined ? 'own' : 'typed';
    // Comes before the deletion, so asking too early leaves the code already sent usable.
    checkResendTime(this._resendAt.get(phone));
    // Dropped before the new attempt is opened: if that fails, the older code no longer counts.
    this._codes.delete(slot);
    const attempt = await this._create('phoneSms', purpose, operation);
    const wait = await requestCode(this, attempt, phone);
    // Nothing is recorded without a waiting time, so neither a code nor a delay is kept for a
    // reply that can't be read.
    if (wait === undefined) throw new FormatError('短信响应格式错误');
    this._codes.set(slot, { attempt, phone, purpose, operation });
    // A wait of 60 bars this number for 60,000 ms; other numbers aren't held up.
    this._resendAt.set(phone, Date.now() + wait * 1000);
    return wait;
  }

  private async _authorize(provider: AuthProvider, attempt: AuthAttempt): Promise<AuthCredential> {
    const { driver } = this.login;
    if (!(await this.login.canUseNative(provider)))
      throw new ApiException(serviceCode.methodUnavailable, '此认证方式暂不可用，请使用已绑定的其他方式');
    this.check();
    // The native page is closed after an answer, a failure or the time limit, unless `close` has
    // already begun. The result waits for that closing, and a failure to close replaces it.
    const credential = await withTimeLimit(driver.authorize(provider, attempt), authorizationLimit).finally(
      () => this._closing || driver.close(),
    );
    // The reader may have been on the native page for a while, so the session is checked before
    // the answer is used.
    this.check();
    // No credential means that the reader backed out; the reason is what
    // `isAuthorizationCancelled` looks for.
    if (!credential) throw new ApiException(-1, '已取消授权', { reason: cancelledReason });
    return credential;
  }

  private async _verify(
    attempt: AuthAttempt,
    credential: AuthCredential,
    purpose: IdentityPurpose,
    keys?: readonly string[],
  ): Promise<IdentityTicket> {
    // Consent, expiry, the echoed state and the fields are all checked before the credential is
    // sent, so one that doesn't belong to this attempt stays here.
    await this.consent.ensureCurrent(this.check);
    if (hasExpired(this.session, attempt.expiresAt)) throw new ApiException(serviceCode.attemptExpired, '认证已过期');
    if (!echoesState(credential, attempt)) throw new ApiException(serviceCode.invalidCredential, '认证回调参数不匹配');
    if (!hasItsFields(credential, keys)) throw new ApiException(serviceCode.invalidCredential, '认证参数不匹配');
    const verification = await verifyAttempt(this, attempt, credential);
    // 'reauth' demands 'reauth_current' and 'bind' demands 'bind_current'. A missing verdict fails
    // this comparison as well.
    if (verification?.disposition !== `${purpose}_current`)
      throw new ApiException(serviceCode.unproven, '认证结果与当前账号操作不匹配');
    return new IdentityTicket(attempt, verification);
  }

  /**
   * Can be called repeatedly: once the operation is cleared, there is nothing left to cancel.
   */
  private _dropOperation(): void {
    if (this._operation) this.session.cancelLoginOperation(this._operation);
    this._operation = undefined;
  }
}
