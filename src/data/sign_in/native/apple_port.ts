import { asObject, textForm } from '../../../common/json_values.ts';
import type { HostChannel } from '../../../platform/host_channel.ts';
import { isOneOf } from '../../session/reply_fields.ts';

export const appleChannel = 'vuna/apple_auth';

export interface AppleAuthorization {
  readonly identityToken: string;
  readonly authorizationCode: string;
  readonly state: string;
}

const credentialStates = ['authorized', 'revoked', 'notFound', 'transferred'] as const;

export type AppleCredentialState = (typeof credentialStates)[number] | 'unknown';

/** Sign in with Apple behind the native app. */
export class SignInWithApplePort {
  constructor(private readonly _channel: HostChannel) {}

  async isAvailable(): Promise<boolean> {
    return (await this._channel.invoke('isAvailable')) === true;
  }

  /** None when the reader cancelled. Apple signs the nonce into the token, so that an old token can't be used again. */
  async authorize(state: string, nonce: string): Promise<AppleAuthorization | undefined> {
    const answer = asObject(await this._channel.invoke('authorize', { state, nonce, scopes: [] })) ?? {};
    if (answer['cancelled'] === true) return undefined;
    const text = (key: string) => textForm(answer[key]);
    return { identityToken: text('identityToken'), authorizationCode: text('authorizationCode'), state: text('state') };
  }

  /** True once no sheet of Apple's is open. */
  async cancel(): Promise<boolean> {
    return (await this._channel.invoke('cancel')) === true;
  }

  async getCredentialState(userIdentifier: string): Promise<AppleCredentialState> {
    const state = await this._channel.invoke('getCredentialState', { userIdentifier });
    return isOneOf(state, credentialStates) ? state : 'unknown';
  }

  /** Without a listener, Apple's word of a revoked credential is no longer heard. */
  onRevoked(listener: (() => void) | undefined): void {
    this._channel.setHandler(listener && ((method) => void (method === 'credentialRevoked' && listener())));
  }
}
