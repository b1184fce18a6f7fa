import { randomBytes, randomUUID, scryptSync } from 'node:crypto';
import { serviceCode } from '../src/data/api/service_code.ts';
import type { ServiceCall, ServiceHandler } from './local_service.ts';
import { failed } from './replies.ts';
import type { ServiceState } from './service_state.ts';

/** A way into an account: a phone number, or the reader's id at WeChat or Apple. */
export interface Identity {
  readonly provider: 'phone' | 'wechat' | 'apple';
  readonly subject: string;
}

export interface Account {
  type: 'guest' | 'registered';
  deleted: boolean;
  identities?: (Identity & { readonly id: string; readonly verifiedAt: string })[];
  passwordHash?: string;
  nickname?: string;
  phoneChangeAvailableAt?: string;
  /** Rises whenever the list of devices changes. */
  deviceVersion?: number;
}

/** A device as it names itself. */
export interface Installation {
  readonly installationId: string;
  readonly name: string;
  readonly platform: string;
}

/** One session of an account. */
export interface Login {
  readonly sessionId: string;
  readonly createdAt: string;
  readonly device?: Installation & { readonly id: string };
  /** The token that asked for this one. It holds until this one is used, so that a lost reply can be asked for again. */
  predecessor?: string;
}

interface AccountRecords {
  accounts: Record<string, Account>;
  /** Access token to user id. */
  sessions: Record<string, string>;
}

type AccountHandler = (call: ServiceCall, userId: string) => Response | Promise<Response>;

export const devicePolicy = { mode: 'enforce', max_devices: 3, max_online_devices: 2 };

export const newSecret = () => randomBytes(32).toString('base64url');

export function tokenOf(request: Request): string {
  return /^Bearer (.+)$/.exec(request.headers.get('authorization') ?? '')?.[1] ?? '';
}

export function displayHint({ provider, subject }: Identity): string {
  return provider === 'phone' ? `${subject.slice(3, 6)}****${subject.slice(-4)}` : provider;
}

/** The accounts of the local service, and who is behind a request. */
export class Accounts {
  private readonly _records: AccountRecords;
  private readonly _logins: Record<string, Login>;

  constructor(private readonly _state: ServiceState) {
    this._records = _state.area('accounts', () => ({ accounts: {}, sessions: {} }));
    this._logins = _state.area('logins', () => ({}));
  }

  get ids(): readonly string[] {
    return Object.keys(this._records.accounts);
  }

  get(userId: string): Account {
    return this._records.accounts[userId]!;
  }

  add(type: Account['type']): string {
    const id = this._state.nextId();
    this._records.accounts[id] = { type, deleted: false };
    return id;
  }

  /** Makes an account with one session and gives the token reply for it. */
  create(type: Account['type'], outcome: string): Record<string, unknown> {
    return this.openSession(this.add(type), outcome);
  }

  /** Makes an account that the phone number, and the password if there is one, lead into. */
  register(phone: string, password?: string): string {
    const userId = this.add('registered');
    this.bind(userId, { provider: 'phone', subject: phone });
    if (password !== undefined) this.setPassword(userId, password);
    return userId;
  }

  /** Gives the token reply. An installation has one place in the list of devices, however often it signs in. */
  openSession(userId: string, outcome: string, from?: Installation, predecessor?: string): Record<string, unknown> {
    const earlier = this.loginsOf(userId).filter(
      ([, { device }]) => from && device?.installationId === from.installationId,
    );
    const device = from && { ...from, id: earlier[0]?.[1].device?.id ?? randomUUID() };
    for (const [token] of earlier) if (token !== predecessor) this.endSession(token);
    if (device && earlier.length === 0) this._devicesChanged(userId);
    const [token, sessionId] = [`vna_${newSecret()}`, randomUUID()];
    this._records.sessions[token] = userId;
    this._logins[token] = { sessionId, createdAt: new Date().toISOString(), device, predecessor };
    return {
      session_id: sessionId,
      token_type: 'Bearer',
      access_token: token,
      outcome,
      user: this.describe(userId),
      ...(device && { device: { id: device.id }, policy: devicePolicy }),
    };
  }

  describe(userId: string): Record<string, unknown> {
    const { type, identities = [], passwordHash } = this.get(userId);
    const phone = this.identityOf(userId, 'phone');
    return {
      id: userId,
      account_type: type,
      phone_verified: phone !== undefined,
      phone_mask: phone ? displayHint(phone) : null,
      password_set: passwordHash !== undefined,
      providers: identities.map(({ provider }) => provider),
    };
  }

  identityOf(userId: string, provider: Identity['provider']): Identity | undefined {
    return this.get(userId).identities?.find((identity) => identity.provider === provider);
  }

  ownerOf({ provider, subject }: Identity): string | undefined {
    return this.ids.find((id) => !this.get(id).deleted && this.identityOf(id, provider)?.subject === subject);
  }

  /** Takes the place of the account's identity with the same provider. */
  bind(userId: string, { provider, subject }: Identity): void {
    const account = this.get(userId);
    const others = (account.identities ?? []).filter((identity) => identity.provider !== provider);
    const bound = { provider, subject, id: this._state.nextId(), verifiedAt: new Date().toISOString() };
    account.identities = [...others, bound];
  }

  setPassword(userId: string, password: string): void {
    this.get(userId).passwordHash = hash(password, userId);
  }

  hasPassword(userId: string, password: string): boolean {
    return this.get(userId).passwordHash === hash(password, userId);
  }

  loginOf(request: Request): Login | undefined {
    return this._logins[tokenOf(request)];
  }

  loginsOf(userId: string): (readonly [token: string, login: Login])[] {
    return Object.entries(this._logins).filter(([token]) => this._records.sessions[token] === userId);
  }

  /** The signed-in devices as the app reads them; `asking` is the request whose device is the current one. */
  devicesOf(userId: string, asking: Request) {
    const own = this.loginOf(asking)?.device?.id;
    const listed = this.loginsOf(userId).flatMap(([, { device, createdAt }]) => {
      if (!device) return [];
      const { id, name, platform } = device;
      return [{ id, name, platform, last_seen_at: createdAt, current: id === own, online: false }];
    });
    return [...new Map(listed.map((device) => [device.id, device])).values()];
  }

  endSession(token: string): void {
    const [userId, device] = [this._records.sessions[token], this._logins[token]?.device];
    delete this._records.sessions[token];
    delete this._logins[token];
    if (userId === undefined || !device) return;
    if (this.loginsOf(userId).every(([, login]) => login.device?.id !== device.id)) this._devicesChanged(userId);
  }

  /** Ends the sessions of an account that `which` picks; every one without it. */
  revoke(userId: string, which: (login: Login | undefined) => boolean = () => true): void {
    for (const [token, id] of Object.entries(this._records.sessions)) {
      if (id === userId && which(this._logins[token])) this.endSession(token);
    }
  }

  delete(userId: string): void {
    this.get(userId).deleted = true;
  }

  /** The account behind a request, if its token is known. */
  userOf(request: Request): string | undefined {
    return this._records.sessions[tokenOf(request)];
  }

  /** A call that only accounts may make. */
  only(handler: AccountHandler): ServiceHandler {
    return (call) => {
      const userId = this.userOf(call.request);
      if (userId === undefined) return failed(401, serviceCode.notSignedIn, '登录已失效');
      if (this.get(userId).deleted) return failed(401, serviceCode.accountDeleted, '账号已注销');
      const login = this.loginOf(call.request);
      if (login?.predecessor !== undefined) this.endSession(login.predecessor);
      delete login?.predecessor;
      return handler(call, userId);
    };
  }

  /** A call that guests may not make. */
  registeredOnly(handler: AccountHandler): ServiceHandler {
    return this.only((call, userId) =>
      this.get(userId).type === 'guest'
        ? failed(403, serviceCode.accountNeeded, '请先登录正式账号')
        : handler(call, userId),
    );
  }

  private _devicesChanged(userId: string): void {
    const account = this.get(userId);
    account.deviceVersion = (account.deviceVersion ?? 0) + 1;
  }
}

function hash(password: string, salt: string): string {
  return scryptSync(password, salt, 32).toString('hex');
}
