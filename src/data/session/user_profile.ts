/*
 * Turns loosely shaped account JSON into typed profile values and a profile back into JSON.
 * Reading tolerates gaps: an unusable text becomes undefined and an unusable gender 'unknown'.
 * Only the account's identity is mandatory, so MeProfile.fromJson throws without it, then builds
 * on UserProfile.fromJson for the rest.
 */
import { FormatError } from '../../common/errors.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { asObject } from '../../common/json_values.ts';
import type { AuthUser } from './auth_tokens.ts';
import { readAuthUser } from './auth_tokens.ts';

const genders = ['male', 'female', 'other'] as const;

export type UserGender = (typeof genders)[number] | 'unknown';

export const UserGender = {
  // Accepts the name or its place in the list counted from 1, as number or text: 'female', 2 and
  // '2' all give 'female'. Reordering the list would change what the numbers mean.
  fromRaw(raw: unknown): UserGender {
    return genders.find((name, index) => raw === name || raw === index + 1 || raw === `${index + 1}`) ?? 'unknown';
  },
};

/** What an account shows of itself. A text that is there is trimmed and not empty. */
export class UserProfile {
  private constructor(
    readonly nickname: string | undefined,
    readonly avatarUrl: string | undefined,
    readonly gender: UserGender,
    readonly bio: string | undefined,
    readonly signature: string | undefined,
    readonly vunaId: string | undefined,
  ) {}

  static fromJson(json: JsonObject): UserProfile {
    const nested = asObject(json['profile']) ?? json;
    // A blank nested text falls back to the outer one.
    const text = (key: string) => trimmed(nested[key]) ?? trimmed(json[key]);
    // Unlike the texts, an unrecognised nested gender hides the outer one, since only null or
    // undefined falls through.
    const gender = UserGender.fromRaw(nested['gender'] ?? json['gender']);
    return new UserProfile(
      text('nickname'),
      text('avatar_url'),
      gender,
      text('bio'),
      text('signature'),
      text('vuna_id'),
    );
  }

  /**
   * Writes the flat form, which fromJson reads back because it falls back to the outer object.
   */
  toJson(): JsonObject {
    return {
      nickname: this.nickname ?? null,
      avatar_url: this.avatarUrl ?? null,
      gender: this.gender,
      bio: this.bio ?? null,
      signature: this.signature ?? null,
      vuna_id: this.vunaId ?? null,
    };
  }
}

/** The account as the service describes it to its owner. */
export interface MeProfile extends AuthUser {
  readonly nickname: string | undefined;
  readonly avatarUrl: string | undefined;
  readonly profile: UserProfile;
}

export const MeProfile = {
  fromJson(json: JsonObject): MeProfile {
    const user = readAuthUser(json);
    if (!user) throw new FormatError('用户信息格式错误');
    const profile = UserProfile.fromJson(json);
    return { ...user, nickname: profile.nickname, avatarUrl: profile.avatarUrl, profile };
  },
};

function trimmed(value: unknown): string | undefined {
  return (typeof value === 'string' && value.trim()) || undefined;
}
