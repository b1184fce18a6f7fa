import { FormatError } from '../../common/errors.ts';

const wireNames = {
  phoneSms: 'phone_sms',
  phoneOneclick: 'phone_oneclick',
  wechat: 'wechat',
  apple: 'apple',
  password: 'password',
} as const;

/** A sign-in method. */
export type AuthProvider = keyof typeof wireNames;

export const AuthProvider = {
  wireName: (provider: AuthProvider) => wireNames[provider],

  parse(wireName: unknown): AuthProvider {
    const provider = (Object.keys(wireNames) as AuthProvider[]).find((name) => wireNames[name] === wireName);
    if (!provider) throw new FormatError('未知认证方式');
    return provider;
  },
};

/** What a sign-in method has produced, for the service to verify. */
export interface AuthCredential {
  readonly provider: AuthProvider;
  readonly fields: Readonly<Record<string, string>>;
}

/** Why a screen asks for a registered account. */
export type AuthIntent = 'profile' | 'saveLearning' | 'review';

/**
 * `requiresConfirmation`: the account is ready now, but the reader should say again what they wanted with it.
 * `unavailable`: the way there ended well, and yet the account is not what was asked for.
 */
export type AuthOutcome = 'success' | 'cancelled' | 'requiresConfirmation' | 'unavailable';
