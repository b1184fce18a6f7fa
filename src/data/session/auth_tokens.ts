import { FormatError } from '../../common/errors.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { asObject, textForm } from '../../common/json_values.ts';

export type AccountType = 'guest' | 'registered';

const outcomes = [
  'guest',
  'guest_upgraded',
  'registered_created',
  'existing_logged_in',
  'account_switched',
  'credentials_updated',
] as const;

/** How the service came to hand out these tokens. */
export type TokenOutcome = (typeof outcomes)[number];

/** The account as a token reply describes it. */
export interface AuthUser {
  readonly id: string;
  readonly accountType: AccountType;
  readonly phoneVerified: boolean;
  readonly phoneMask: string | undefined;
  readonly passwordSet: boolean;
  readonly providers: readonly string[];
}

const uuid = /^[0-9a-fA-F]{8}-[0-9a-fA-F]{4}-[0-9a-fA-F]{4}-[0-9a-fA-F]{4}-[0-9a-fA-F]{12}$/;

export function isAuthUuid(text: string): boolean {
  return uuid.test(text);
}

/** One session with the service: the account, and the secret by which its requests are known. */
export class AuthTokens {
  private constructor(
    readonly sessionId: string,
    readonly accessToken: string,
    readonly outcome: TokenOutcome,
    readonly user: AuthUser,
    /** Whether the account limits on how many devices online translation is used at once. */
    readonly onlineUseGuarded: boolean,
    private readonly _reply: JsonObject,
  ) {}

  static fromJson(value: unknown): AuthTokens {
    const reply = asObject(value) ?? {};
    const { session_id: sessionId, access_token: accessToken, token_type: type = 'Bearer' } = reply;
    const outcome = outcomes.find((name) => name === reply['outcome']);
    const user = readAuthUser(reply['user']);
    const valid =
      typeof sessionId === 'string' &&
      isAuthUuid(sessionId) &&
      typeof accessToken === 'string' &&
      /^[A-Za-z0-9_-]{47}$/.test(accessToken) &&
      type === 'Bearer';
    if (!valid || !outcome || !user) throw new FormatError('会话格式错误');
    const policy = asObject(reply['policy']);
    const guarded = asObject(reply['device']) !== undefined && policy !== undefined && policy['mode'] !== 'off';
    return new AuthTokens(sessionId, accessToken, outcome, user, guarded, reply);
  }

  /** The same session with what is known of its account now. Only a sign-in makes an account of a guest. */
  withUser({ phoneVerified, phoneMask, passwordSet, providers }: AuthUser): AuthTokens {
    const known = { phone_verified: phoneVerified, phone_mask: phoneMask, password_set: passwordSet, providers };
    return AuthTokens.fromJson({ ...this._reply, user: { ...asObject(this._reply['user']), ...known } });
  }

  /** The form in which the tokens are kept, in secure storage only. */
  toJson(): JsonObject {
    return this._reply;
  }
}

export function readAuthUser(value: unknown): AuthUser | undefined {
  const user = asObject(value);
  const id = textForm(user?.['id']);
  const accountType = user?.['account_type'];
  if (id === '' || (accountType !== 'guest' && accountType !== 'registered')) return undefined;
  const { phone_mask: mask, providers } = user ?? {};
  return {
    id,
    accountType,
    phoneVerified: user?.['phone_verified'] === true,
    phoneMask: typeof mask === 'string' ? mask : undefined,
    passwordSet: user?.['password_set'] === true,
    providers: Array.isArray(providers) ? providers.map(textForm) : [],
  };
}
