import { ChangeNotifier } from '../../common/change_notifier.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import { asObject } from '../../common/json_values.ts';
import type { Preferences } from '../../platform/storage/preferences.ts';
import type { Records } from '../../platform/storage/records.ts';
import type { SecureStorage } from '../../platform/storage/secure_storage.ts';
import { ApiException, SessionChangedException } from '../api/api_exception.ts';
import type { HttpRequest } from '../api/http_client.ts';
import { HttpClient } from '../api/http_client.ts';
import type { HttpResponse } from '../api/http_response.ts';
import { serviceCode } from '../api/service_code.ts';
import { decodeServiceJson, readServiceData } from '../api/service_reply.ts';
import { AccountData } from './account_data.ts';
import { AuthTokens } from './auth_tokens.ts';
import { ReaderOwners } from './reader_owners.ts';
import { SessionScope } from './session_scope.ts';
import type { StoredTokens } from './session_vault.ts';
import { SessionVault } from './session_vault.ts';
import type { MeProfile } from './user_profile.ts';
import { UserProfile } from './user_profile.ts';

const renewalMemory = 30_000;

export type SessionStatus = 'initializing' | 'guest' | 'authed';

/** A sign-in under way: whose session it started from, and the token that its requests send. */
export interface LoginSessionOperation {
  readonly scope: SessionScope;
  readonly generation: number;
  readonly accessToken: string;
}

export interface SessionOptions {
  /** The service's address, without a path. */
  readonly origin: string;
  readonly preferences: Preferences;
  readonly records: Records;
  readonly secureStorage: SecureStorage;
  readonly client?: HttpClient;
  /** Gives the device a reader of its own, whose books and notes need no account. */
  readonly readerBootstrap?: boolean;
  /** The client's platform and name in the reader's list of signed-in devices. */
  readonly platform?: string;
  readonly deviceName?: string;
}

/** Makes a request that carries the access token, as `bearer` writes it. */
export type AuthenticatedRequest = (accessToken: string) => HttpRequest;

export function bearer(accessToken: string): { readonly Authorization: string } {
  return { Authorization: `Bearer ${accessToken}` };
}

/**
 * The one owner of the session with the service: who the reader is there, and the path that every request of an
 * account takes. It becomes a guest when it first needs a session, and a new one when the service refuses the old.
 */
export class SessionManager extends ChangeNotifier {
  readonly origin: string;
  readonly platform: string;
  readonly readerBootstrap: boolean;
  readonly accountData: AccountData;
  /** The line of the session's own calls and of the account's. */
  readonly client: HttpClient;
  readonly vault: SessionVault;
  private readonly _owners: ReaderOwners | undefined;
  private readonly _deviceName: string;
  private _tokens: StoredTokens | undefined;
  private _epoch = 0;
  private _localEpoch = 0;
  private _vaultRead = false;
  private _restoring: Promise<void> | undefined;
  private _login: LoginSessionOperation | undefined;
  private _loginIdle = false;
  private _loginGeneration = 0;
  private _installing = false;
  /** When refused sessions gave way to new guests. */
  private _renewals: readonly number[] = [];

  constructor(options: SessionOptions) {
    super();
    this.origin = options.origin;
    this.platform = options.platform ?? '';
    this.readerBootstrap = options.readerBootstrap ?? false;
    const over = () => this.disposed;
    this.accountData = new AccountData(options, over);
    this.client = options.client ?? new HttpClient();
    this.vault = new SessionVault(options.secureStorage);
    this._owners = this.readerBootstrap ? new ReaderOwners(options.preferences, over) : undefined;
    this._deviceName = options.deviceName ?? '';
  }

  get tokens(): StoredTokens | undefined {
    return this._tokens;
  }

  get status(): SessionStatus {
    if (!this._tokens) return 'initializing';
    return this._tokens.pair.user.accountType === 'guest' ? 'guest' : 'authed';
  }

  /** Rises whenever tokens are applied or dropped. */
  get epoch(): number {
    return this._epoch;
  }

  /** The account's scope: for what is the service's, or filed under the account. */
  get scope(): SessionScope {
    return new SessionScope(this._tokens?.pair.user.id, this._epoch, false);
  }

  /** The scope of the device's reader, else of the account: for what lies on the device. New tokens alone don't end it. */
  get localScope(): SessionScope {
    return new SessionScope(this._owners?.current ?? this.scope.userId, this._localEpoch, true);
  }

  /** Sees that there is a session: the stored one, else a new guest's. Callers that come meanwhile share the work. */
  async restore(): Promise<void> {
    if (!this._tokens) await (this._restoring ?? this._share(this._restore()));
  }

  /** Gets the session ready at start-up, if that is possible now. */
  async warmup(): Promise<void> {
    try {
      await this.restore();
    } catch (error) {
      debugLog(`No session yet: ${describeError(error)}`);
    }
  }

  async accessToken(): Promise<string> {
    await this.restore();
    if (!this._tokens) throw new SessionChangedException();
    return this._tokens.pair.accessToken;
  }

  /**
   * Sends a request of the account and gives its reply, whatever its status. A changed account ends in a
   * `SessionChangedException`; a refused token makes the client a new guest first.
   */
  async authenticatedSend(
    client: HttpClient,
    build: AuthenticatedRequest,
    { scope = this.scope }: { readonly scope?: SessionScope } = {},
  ): Promise<HttpResponse> {
    if (scope.local) throw new SessionChangedException();
    let owner = scope;
    if (owner.userId === undefined) {
      await this.restore();
      owner = this.scope;
    }
    owner.check(this);
    const accessToken = await this.accessToken();
    owner.check(this);
    const response = await client.send(build(accessToken));
    if (!owner.isCurrent(this)) {
      response.cancel();
      throw new SessionChangedException();
    }
    return response.status === 401 ? this._readRefusal(response, owner) : response;
  }

  /** As `authenticatedSend`, with the body read to its end. */
  async authenticatedResponse(
    client: HttpClient,
    build: AuthenticatedRequest,
    { scope = this.scope }: { readonly scope?: SessionScope } = {},
  ): Promise<HttpResponse> {
    const response = await this.authenticatedSend(client, build, { scope });
    const owner = scope.userId === undefined ? this.scope : scope;
    await response.bytes();
    owner.check(this);
    return response;
  }

  /** Tells the service that this device no longer uses online translation, where the account limits that. */
  async releaseOnlineUse(scope: SessionScope): Promise<void> {
    if (!this._tokens?.pair.onlineUseGuarded || !scope.isCurrent(this)) return;
    try {
      const response = await this.client.send({
        method: 'POST',
        url: `${this.origin}/api/app/v1/me/online-use/release`,
        headers: bearer(this._tokens.pair.accessToken),
        timeout: 3000,
        keepalive: true,
      });
      response.cancel();
    } catch (error) {
      debugLog(`Online use was not released: ${describeError(error)}`);
    }
  }

  /** Starts a sign-in for the session of now, if the predicate still holds once there is one. */
  async beginLoginOperation(wanted: () => boolean): Promise<LoginSessionOperation> {
    if (this._tokens && this.vault.isInvalid(this._tokens)) await this.becomeNewGuest();
    const accessToken = await this.accessToken();
    if (this.disposed || !wanted()) throw new SessionChangedException();
    this._login = { scope: this.scope, generation: ++this._loginGeneration, accessToken };
    this._loginIdle = false;
    return this._login;
  }

  /** A sign-in has begun and was neither finished nor given up, be it idle or not. */
  get loginOpen(): boolean {
    return this._login !== undefined;
  }

  checkLoginOperation({ scope, generation }: LoginSessionOperation): void {
    scope.check(this);
    if (generation !== this._loginGeneration) throw new SessionChangedException();
  }

  cancelLoginOperation(operation: LoginSessionOperation | undefined): void {
    if (operation?.generation === this._loginGeneration) this._loginGeneration++;
    if (operation === this._login) this._login = undefined;
  }

  /** While nobody works on a sign-in, a refused token makes a new guest as ever; that ends the operation. */
  setLoginOperationIdle(operation: LoginSessionOperation, idle: boolean): void {
    if (operation === this._login) this._loginIdle = idle;
  }

  /** How this device names itself to the service. */
  async installation(): Promise<Readonly<Record<string, string>>> {
    return { installation_id: await this.vault.installationId(), device_name: this._deviceName };
  }

  /** Makes these tokens the session's, for this run and the next start alike or not at all. `check` throws to refuse. */
  async installTokens(pair: AuthTokens, check: () => void): Promise<void> {
    check();
    const tokens = { pair, display: pair.user.id === this.scope.userId ? this._tokens?.display : undefined };
    this._installing = true;
    const stored = await this.vault.saveTokens(tokens);
    this._installing = false;
    if (!stored) {
      throw new ApiException(-1, '登录信息保存失败，请检查存储空间后重试', { reason: 'credential_local_save_pending' });
    }
    try {
      check();
    } catch (error) {
      if (!this._tokens || !(await this.vault.saveTokens(this._tokens))) await this.vault.forgetTokens();
      throw error;
    }
    this._login = undefined;
    this._apply(tokens);
  }

  /** Keeps what the service has told of the present account. Neither scope changes by it. */
  async rememberProfile(me: MeProfile): Promise<void> {
    const before = this._tokens;
    if (before?.pair.user.id !== me.id) return;
    const { nickname, avatarUrl, vunaId } = me.profile;
    const display = UserProfile.fromJson({ nickname, avatar_url: avatarUrl, vuna_id: vunaId });
    this._tokens = { pair: before.pair.withUser(me), display };
    // This write would land after that of the new tokens, and bring the old ones back.
    if (!this._installing && JSON.stringify(this._tokens) !== JSON.stringify(before))
      await this.vault.saveTokens(this._tokens);
  }

  /** The account's rule on its devices may have changed since the sign-in. */
  rememberDevicePolicy(policy: unknown): void {
    const tokens = this._tokens;
    if (tokens) this._tokens = { ...tokens, pair: AuthTokens.fromJson({ ...tokens.pair.toJson(), policy }) };
  }

  /** Deletes what the device keeps of the present account, which the service no longer has, and goes on as a guest. */
  async leaveDeletedAccount(): Promise<void> {
    const { user } = this._tokens!.pair;
    // A guest's end on the service takes nothing from the device's reader, who may never have heard of that guest.
    const owner = user.accountType === 'registered' ? this._owners?.current : undefined;
    const owners = owner === undefined ? [user.id] : [user.id, owner];
    const forgotten = await this.becomeNewGuest(() => this.accountData.deleteOwners(owners));
    // Last of all: a start that still finds the tokens must know whose data goes with them.
    if (forgotten && owner !== undefined) this._owners?.retire(owner);
  }

  /**
   * Drops the session, and tells whether the device has forgotten it too. Whoever asks for one from now on waits for
   * the new guest's, made after the cleaning up.
   */
  async becomeNewGuest(cleanUp = async () => {}): Promise<boolean> {
    const forgotten = Promise.resolve()
      .then(cleanUp)
      .then(() => this.vault.forgetTokens());
    // Before the listeners hear of it: they may ask for a session at once.
    void this._share(forgotten.then(() => this._restore()));
    this._login = undefined;
    this._apply(undefined);
    await this.warmup();
    return forgotten;
  }

  override dispose(): void {
    super.dispose();
    this.client.close();
  }

  private async _restore(): Promise<void> {
    const stored = this._vaultRead ? undefined : await this.vault.readTokens();
    this._vaultRead = true;
    const tokens = stored ?? { pair: await this._signInAsGuest() };
    // Kept before it is used: nothing may follow the change that a later change could overtake.
    if (!stored) await this.vault.saveTokens(tokens);
    if (this.disposed) throw new SessionChangedException();
    this._apply(tokens);
  }

  private async _signInAsGuest(): Promise<AuthTokens> {
    const response = await this.client.send({
      method: 'POST',
      url: `${this.origin}/api/app/v1/auth/guest`,
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ ...(await this.installation()), platform: this.platform }),
      timeout: 8000,
    });
    return AuthTokens.fromJson(await readServiceData(response));
  }

  private _apply(tokens: StoredTokens | undefined): void {
    const owner = this.localScope.userId;
    this._tokens = tokens;
    this._epoch++;
    this._owners?.follow(tokens?.pair);
    if (this.localScope.userId !== owner) this._localEpoch++;
    this.notifyListeners();
  }

  /** Follows a 401. Only the service's own word changes the session, not that of a gateway on the way. */
  private async _readRefusal(response: HttpResponse, scope: SessionScope): Promise<HttpResponse> {
    const reply = asObject(decodeServiceJson(await response.text()));
    scope.check(this);
    if (!reply) return response;
    const { code } = reply;
    if (
      typeof code === 'number' &&
      ![serviceCode.notSignedIn, serviceCode.sessionChanged, serviceCode.accountDeleted].includes(code)
    )
      return response;
    if (this._login && !this._loginIdle && code !== serviceCode.accountDeleted)
      throw new ApiException(serviceCode.signInOvertaken, '登录正在更新会话，请稍后重试');
    // A service that refuses every guest would refuse the next one too, and with each of them all screens load anew.
    const now = performance.now();
    const renewals = this._renewals.filter((time) => now - time < renewalMemory);
    if (this.status === 'guest' && renewals.length > 1) return response;
    this._renewals = [...renewals, now];
    if (code === serviceCode.accountDeleted) {
      await this.leaveDeletedAccount();
      throw new ApiException(serviceCode.accountDeleted, '账号已注销', { status: 401 });
    }
    await this.becomeNewGuest();
    throw new SessionChangedException();
  }

  private _share(work: Promise<void>): Promise<void> {
    const shared = work.finally(() => {
      if (this._restoring === shared) this._restoring = undefined;
    });
    this._restoring = shared;
    return shared;
  }
}
