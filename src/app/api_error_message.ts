import type { LanguageContext } from '../common/app_language.ts';
import { serviceCode } from '../data/api/service_code.ts';

/** What a failed service call tells about itself. */
export interface ServiceError {
  readonly name: string;
  readonly code: number;
  readonly message: string;
  readonly reason?: string | undefined;
}

const textsByReason: Readonly<Record<string, string>> = {
  credential_local_save_pending: 'Could not save the updated sign-in credentials. Try again.',
  logout_local_clear_failed: 'You are signed out, but this device could not clear its sign-in data.',
  logout_network_unavailable: 'Connect to the internet to sign out. You are still signed in on this device.',
};

const textsByCode: Readonly<Record<number, string>> = {
  [serviceCode.accountNeeded]: 'Sign in to your account first.',
  [serviceCode.phoneNeeded]: 'Link a verified phone number first.',
  [serviceCode.methodUnavailable]: 'This sign-in method is unavailable. Choose another method.',
  [serviceCode.methodFailed]: 'Authentication is temporarily unavailable. Try again later.',
  [serviceCode.wrongSmsCode]: 'The verification code is incorrect or has expired.',
  [serviceCode.identityTaken]: 'This sign-in method conflicts with an existing account. Verify your identity again.',
  [serviceCode.attemptExpired]: 'Verification has expired. Verify your identity again.',
  [serviceCode.unproven]: 'Verify your identity using a sign-in method linked to this account.',
  [serviceCode.signInOvertaken]: 'The account confirmation no longer matches. Start again.',
  [serviceCode.lastMethod]: 'Keep at least one sign-in method linked to your account.',
  [serviceCode.askedTooOften]: 'Too many requests. Try again later.',
  [serviceCode.appleRevoked]: 'Apple authorization has expired or is being revoked. Try authorizing again.',
  [serviceCode.invalidCredential]: 'The sign-in credential is invalid. Verify your identity again.',
  [serviceCode.phoneChangedRecently]: 'You can change your phone number once every 30 days.',
  [serviceCode.deviceLimit]: 'Choose a device to sign out before continuing.',
  [serviceCode.devicesChanged]: 'The device list changed. Verify your identity again.',
  [serviceCode.devicesChangedRecently]: 'Devices were changed recently. Try again shortly.',
  [serviceCode.deviceLimitLowered]:
    'The device limit has been lowered. Use an already signed-in device to sign out extra devices, then try again.',
  [serviceCode.oneTapLimit]: 'This number has reached its daily one-tap sign-in limit. Use another sign-in method.',
  [serviceCode.oneTapUnavailable]: 'One-tap sign-in is temporarily unavailable. Choose another sign-in method.',
  [serviceCode.notSignedIn]: 'Sign in to your account first.',
  [serviceCode.sessionChanged]: 'Your session expired. Sign in again.',
  [serviceCode.wrongPassword]: 'Incorrect phone number or password.',
  [serviceCode.accountDeleted]: 'This account has been deleted.',
  [serviceCode.signedInTooOften]: 'Too many sign-in attempts. Try again later.',
  [serviceCode.tooManyRequests]: 'Too many requests. Try again later.',
};

/** The service speaks Chinese; an English message of its own is kept, the rest is told by what went wrong. */
export function englishApiErrorMessage(error: ServiceError, fallback: string): string {
  if (error.message.trim() !== '' && !/\p{Script=Han}/u.test(error.message)) return error.message;
  if (error.name === 'SessionChangedException') return 'The account changed. Try again.';
  return textsByReason[error.reason ?? ''] ?? textsByCode[error.code] ?? fallback;
}

export function apiErrorMessage(context: LanguageContext, error: ServiceError, englishFallback: string): string {
  return context.isEnglish ? englishApiErrorMessage(error, englishFallback) : error.message;
}
