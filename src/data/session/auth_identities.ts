/*
 * Reads the service's list of sign-in identities and refuses it as a whole if any part is
 * malformed. Entries go through `BoundIdentity.fromJson` one by one, then the list is checked for
 * doubles, and the private constructor leaves `AuthIdentities.fromJson` as the way to build one.
 */
import { FormatError } from '../../common/errors.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { asObject } from '../../common/json_values.ts';
import { hasDoubles, hasOnlyKeys, isDecimalId, isOneOf, timeOf } from './reply_fields.ts';

/** One way into the account. */
export interface BoundIdentity {
  readonly id: string;
  readonly provider: 'phone' | 'wechat' | 'apple';
  readonly displayHint: string;
  readonly canUnbind: boolean;
}

export const BoundIdentity = {
  fromJson(value: unknown): BoundIdentity {
    const json = asObject(value) ?? {};
    const { id, provider, display_hint: displayHint, can_unbind: canUnbind } = json;
    const valid =
      hasOnlyKeys(json, ['id', 'provider', 'display_hint', 'verified_at', 'can_unbind']) &&
      isDecimalId(id) &&
      isOneOf(provider, ['phone', 'wechat', 'apple']) &&
      typeof displayHint === 'string' &&
      typeof canUnbind === 'boolean';
    // `verified_at` must be a readable time for the entry to count, yet it isn't kept in the
    // result.
    if (!valid || !timeOf(json['verified_at'])) throw new FormatError('绑定身份格式错误');
    return { id, provider, displayHint, canUnbind };
  },
};

/** All the ways into the account. */
export class AuthIdentities {
  private constructor(
    readonly items: readonly BoundIdentity[],
    readonly passwordSet: boolean,
    readonly phoneChangeAvailableAt: Date | undefined,
  ) {}

  static fromJson(json: JsonObject): AuthIdentities {
    const { items: list, password_set: passwordSet } = json;
    const known = hasOnlyKeys(json, ['items', 'password_set', 'phone_change_available_at']);
    if (!known || !Array.isArray(list) || typeof passwordSet !== 'boolean')
      throw new FormatError('绑定身份列表格式错误');
    const items = list.map(BoundIdentity.fromJson);
    // With at most one identity for a provider, the first match in `forProvider` is the sole one.
    // An empty list passes.
    if (hasDoubles(items.map(({ id }) => id)) || hasDoubles(items.map(({ provider }) => provider))) {
      throw new FormatError('重复绑定身份');
    }
    return new AuthIdentities(items, passwordSet, readPhoneChangeTime(json['phone_change_available_at']));
  }

  forProvider(provider: BoundIdentity['provider']): BoundIdentity | undefined {
    return this.items.find((item) => item.provider === provider);
  }
}

/**
 * The offset is required: `2024-05-01T08:00:00Z` matches, while the same text without the `Z`
 * names no definite moment and is refused.
 */
const timeWithOffset = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d(?:\.\d{1,9})?(?:Z|[+-](?:[01]\d|2[0-3]):[0-5]\d)$/;

function readPhoneChangeTime(value: unknown): Date | undefined {
  // Absent and null both mean that no time is given; anything else has to be a valid time or the
  // whole list fails.
  if (value === undefined || value === null) return undefined;
  const time = timeWithOffset.test(String(value)) ? timeOf(value) : undefined;
  if (!time) throw new FormatError('换绑时间格式错误');
  return time;
}
