import type { Emitter } from '../../../common/async/emitter.ts';
import { ApiException } from '../../api/api_exception.ts';
import { serviceCode } from '../../api/service_code.ts';
import type { AuthCredential, AuthProvider } from '../auth_provider.ts';
import type { AuthAttempt } from '../auth_replies.ts';
import type { LoginLayout } from './login_layout.ts';

/** A sign-in method that runs through a kit of the native app around this page. */
export interface NativeAuthDriver {
  /** Whether the kit is there and set up. Never touches it. */
  available(provider: AuthProvider): Promise<boolean>;
  /** None when the reader cancelled or the run was overtaken. `close` follows, however this ends. */
  authorize(provider: AuthProvider, attempt: AuthAttempt): Promise<AuthCredential | undefined>;
  /** May be called at any time. */
  close(): Promise<void>;
  /** Has the kits that are asked for get ready, and tells which are. Never fails. */
  probeLoginAvailability?(oneclick: boolean, wechat: boolean): Promise<NativeLoginAvailability>;
}

export interface NativeLoginAvailability {
  readonly oneclick: boolean;
  readonly wechat: boolean;
}

/** What the reader chose on the carrier's page instead of signing in. */
export type NativeLoginPageAction = 'changePhone' | 'password' | 'wechat' | 'apple' | 'otherMethods' | 'close';

/** A driver whose kit shows a page of its own over the app. */
export interface NativeLoginPresentationDriver {
  readonly loginPageActions: Emitter<NativeLoginPageAction>;
  readonly loginAgreementChanges: Emitter<boolean>;
  /** Holds from the next page on. */
  configureLoginPresentation(layout: LoginLayout, agreed: boolean): void;
}

export function presentationOf(driver: NativeAuthDriver | undefined): NativeLoginPresentationDriver | undefined {
  const presents = driver !== undefined && 'configureLoginPresentation' in driver;
  return presents ? (driver as NativeAuthDriver & NativeLoginPresentationDriver) : undefined;
}

/** Stands in where no kit is, as in every browser. */
export const unavailableNativeAuthDriver: NativeAuthDriver = {
  available: async () => false,
  authorize: () =>
    Promise.reject(new ApiException(serviceCode.methodUnavailable, '此登录方式暂不可用，请使用其他方式')),
  close: async () => {},
};
