/*
 * Turns the service's reply about sign-in methods into an object that can be asked whether a
 * method may be offered. Reading is all or nothing: `fromJson` checks the outer fields, has
 * `readCapability` read the entries and then looks for repeats, and a failure at any step throws.
 * The private constructor makes that the one way to an instance, so `provider` and `offers` need
 * no checks of their own.
 */
import { FormatError } from '../../common/errors.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { asObject } from '../../common/json_values.ts';
import { hasDoubles, isIntegerIn, isOneOf } from '../session/reply_fields.ts';
import { AuthProvider } from './auth_provider.ts';

const reasons = ['available', 'not_configured', 'maintenance', 'unsupported_platform'] as const;

export interface AuthProviderCapability {
  readonly provider: AuthProvider;
  readonly enabled: boolean;
  readonly reason: (typeof reasons)[number];
}

/** The methods that the service allows on this platform, and the agreements that it wants accepted. */
export class AuthCapabilities {
  private constructor(
    readonly providers: readonly AuthProviderCapability[],
    /** In seconds. */
    readonly cacheMaxAge: number,
    readonly privacyVersion: string,
    readonly termsVersion: string,
  ) {}

  static fromJson(json: JsonObject): AuthCapabilities {
    const { providers: list, cache_max_age: maxAge, privacy_version: privacy, terms_version: terms } = json;
    const regions = json['phone_regions'];
    // A `maxAge` of 0 and an empty list of regions both pass; 301, or a region besides 'CN',
    // refuses the whole reply.
    const valid =
      Array.isArray(list) &&
      isIntegerIn(maxAge, 0, 300) &&
      typeof privacy === 'string' &&
      typeof terms === 'string' &&
      Array.isArray(regions) &&
      regions.every((region) => region === 'CN');
    if (!valid) throw new FormatError('登录能力格式错误');
    const providers = list.map(readCapability);
    // Repeats would make `provider` depend on the order of the list, since it takes the first
    // match.
    if (hasDoubles(providers.map(({ provider }) => provider))) throw new FormatError('重复登录方式');
    return new AuthCapabilities(providers, maxAge, privacy, terms);
  }

  /**
   * A method missing from the list comes back as a disabled entry, so callers needn't handle
   * undefined.
   */
  provider(provider: AuthProvider): AuthProviderCapability {
    const listed = this.providers.find((capability) => capability.provider === provider);
    return listed ?? { provider, enabled: false, reason: 'not_configured' };
  }

  /** Whether an attempt may be opened. A method that can make a new account needs agreements to go with it. */
  offers(provider: AuthProvider): boolean {
    // Both versions must be given. If one is blank, an enabled 'wechat' is not offered, while an
    // enabled 'password' still is.
    const hasAgreements = this.privacyVersion !== '' && this.termsVersion !== '';
    return this.provider(provider).enabled && (hasAgreements || provider === 'password');
  }
}

function readCapability(value: unknown): AuthProviderCapability {
  // The empty object lets an entry that is no object fail the check of `enabled` below, with a
  // `FormatError` instead of a `TypeError`.
  const { provider, enabled, reason } = asObject(value) ?? {};
  if (typeof enabled !== 'boolean' || !isOneOf(reason, reasons)) throw new FormatError('登录方式格式错误');
  return { provider: AuthProvider.parse(provider), enabled, reason };
}
