/*
 * Reads the service's replies on the way through a sign-in or a re-verification, and builds the
 * bodies that later calls send back. An `AuthAttempt` comes first, an `AuthVerification` is the
 * verdict on it, and `IdentityTicket` joins the two for the call that uses them. `DeviceSelection`
 * is read when too many devices are signed in. The `fromJson` readers throw `FormatError` on a
 * field that doesn't fit, so no half-read reply gets out.
 */
import { FormatError } from '../../common/errors.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { asObject } from '../../common/json_values.ts';
import type { LoginDevice } from '../session/login_devices.ts';
import { readDevices, readDeviceVersion } from '../session/login_devices.ts';
import { isDecimalId, isOneOf, isSecret, isUuid, timeOf } from '../session/reply_fields.ts';

/**
 * Exactly 64 hexadecimal digits in lower case; 64 times 'A' is refused.
 */
export function isNonce(value: unknown): value is string {
  return typeof value === 'string' && /^[0-9a-f]{64}$/.test(value);
}

/** One try to prove an identity, as the service has opened it. */
export class AuthAttempt {
  private constructor(
    readonly attemptId: string,
    readonly attemptSecret: string,
    readonly expiresAt: Date,
    readonly state: string | undefined,
    readonly nonce: string | undefined,
  ) {}

  /**
   * `state` and `nonce` may be null but not missing, since undefined passes neither test. Null
   * then becomes undefined, the one form that the rest of the code has to handle.
   */
  static fromJson(json: JsonObject): AuthAttempt {
    const { attempt_id: id, attempt_secret: secret, state, nonce } = json;
    const expiresAt = timeOf(json['expires_at']);
    const valid =
      isUuid(id) && isSecret(secret) && (state === null || isSecret(state)) && (nonce === null || isNonce(nonce));
    if (!valid || !expiresAt) throw new FormatError('认证尝试格式错误');
    return new AuthAttempt(id, secret, expiresAt, state ?? undefined, nonce ?? undefined);
  }

  /**
   * Names the attempt and proves the right to it; `IdentityTicket.body` builds on it.
   */
  get secretBody(): JsonObject {
    return { attempt_id: this.attemptId, attempt_secret: this.attemptSecret };
  }
}

const dispositions = [
  'upgrade_guest',
  'create_registered',
  'login_existing',
  'account_switch_required',
  'bind_current',
  'reauth_current',
] as const;
/**
 * These are kinds of identity, not sign-in methods: a verdict says 'phone' where `AuthProvider`
 * has 'phone_sms' and 'phone_oneclick', so 'phone_sms' is refused here.
 */
const identityProviders = ['phone', 'wechat', 'apple', 'password'] as const;

/** The service's verdict on an attempt: whose the identity is, and what can be done with it. */
export interface AuthVerification {
  readonly loginTicket: string;
  readonly expiresAt: Date;
  readonly disposition: (typeof dispositions)[number];
  readonly displayHint: string;
  readonly provider: (typeof identityProviders)[number];
}

export const AuthVerification = {
  fromJson(json: JsonObject): AuthVerification {
    const { login_ticket: loginTicket, disposition } = json;
    // Without an identity object both fields are undefined, which `identified` below turns into a
    // refusal.
    const { display_hint: displayHint, provider } = asObject(json['identity']) ?? {};
    const expiresAt = timeOf(json['expires_at']);
    const identified = typeof displayHint === 'string' && isOneOf(provider, identityProviders);
    if (!isSecret(loginTicket) || !isOneOf(disposition, dispositions) || !identified || !expiresAt) {
      throw new FormatError('登录核验格式错误');
    }
    return { loginTicket, expiresAt, disposition, displayHint, provider };
  },
};

/** A verified attempt; its body is what the service takes as the word for it. */
export class IdentityTicket {
  constructor(
    readonly attempt: AuthAttempt,
    readonly verification: AuthVerification,
  ) {}

  /**
   * Three fields: `attempt_id`, `attempt_secret` and `login_ticket`. The ticket is sent together
   * with the attempt that it was given for.
   */
  get body(): JsonObject {
    return { ...this.attempt.secretBody, login_ticket: this.verification.loginTicket };
  }
}

/** The account is at its limit of devices; one of these has to go. */
export interface DeviceSelection {
  readonly userId: string;
  readonly selectionToken: string;
  readonly expiresAt: Date;
  readonly version: number;
  readonly devices: readonly LoginDevice[];
}

export const DeviceSelection = {
  fromJson(json: JsonObject): DeviceSelection {
    const { reason, user_id: userId, selection_token: selectionToken } = json;
    const expiresAt = timeOf(json['expires_at']);
    // The reason is checked along with the fields, so another kind of reply can't be taken for a
    // device selection.
    if (reason !== 'device_selection_required' || !isDecimalId(userId) || !isSecret(selectionToken) || !expiresAt) {
      throw new FormatError('设备选择响应格式错误');
    }
    // The version and the devices have readers of their own, which throw their own messages, for
    // instance for a version of -1 or a device listed twice.
    const version = readDeviceVersion(json['version']);
    return { userId, selectionToken, expiresAt, version, devices: readDevices(json['devices']) };
  },
};
