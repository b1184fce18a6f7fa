/*
 * Turns a failed service call into a sentence for the reader. In Chinese the service's own message
 * is shown as it came. In English that message is kept only if it has text and no Chinese
 * characters; otherwise the error's name, then its reason, then its code is looked up, and the
 * caller's fallback comes last.
 */
import type { LanguageContext } from '../common/app_language.ts';

/** What a failed service call tells about itself. */
export interface ServiceError {
  readonly name: string;
  readonly code: number;
  readonly message: string;
  readonly reason?: string | undefined;
}

/**
 * Looked up before the codes, because a reason says more exactly what happened.
 */
const textsByReason: Readonly<Record<string, string>> = {
  credential_local_save_pending: 'Could not save the updated sign-in credentials. Try again.',
  logout_local_clear_failed: 'You are signed out, but this device could not clear its sign-in data.',
  logout_network_unavailable: 'Connect to the internet to sign out. You are still signed in on this device.',
};

/**
 * Different codes may share a sentence, as 10412 and 42905 do.
 */
const textsByCode: Readonly<Record<number, string>> = {
  10401: 'Sign in to your account first.',
  10402: 'Link a verified phone number first.',
  10403: 'This sign-in method is unavailable. Choose another method.',
  10404: 'Authentication is temporarily unavailable. Try again later.',
  10405: 'The verification code is incorrect or has expired.',
  10406: 'This sign-in method conflicts with an existing account. Verify your identity again.',
  10407: 'Verification has expired. Verify your identity again.',
  10408: 'Verify your identity using a sign-in method linked to this account.',
  10409: 'The account confirmation no longer matches. Start again.',
  10410: 'Keep at least one sign-in method linked to your account.',
  10412: 'Too many requests. Try again later.',
  10413: 'Apple authorization has expired or is being revoked. Try authorizing again.',
  10414: 'The sign-in credential is invalid. Verify your identity again.',
  10415: 'You can change your phone number once every 30 days.',
  10430: 'Choose a device to sign out before continuing.',
  10431: 'The device list changed. Verify your identity again.',
  10434: 'Devices were changed recently. Try again shortly.',
  10435:
    'The device limit has been lowered. Use an already signed-in device to sign out extra devices, then try again.',
  10436: 'This number has reached its daily one-tap sign-in limit. Use another sign-in method.',
  10437: 'One-tap sign-in is temporarily unavailable. Choose another sign-in method.',
  40100: 'Sign in to your account first.',
  40101: 'Your session expired. Sign in again.',
  40102: 'Incorrect phone number or password.',
  40103: 'This account has been deleted.',
  40104: 'Too many sign-in attempts. Try again later.',
  42905: 'Too many requests. Try again later.',
};

/** The service speaks Chinese; an English message of its own is kept, the rest is told by what went wrong. */
export function englishApiErrorMessage(error: ServiceError, fallback: string): string {
  // A single Han character anywhere is enough to reject the message, so one that mixes both
  // languages is replaced too.
  if (error.message.trim() !== '' && !/\p{Script=Han}/u.test(error.message)) return error.message;
  // Tested before the tables, so this text wins whatever reason or code the error carries.
  if (error.name === 'SessionChangedException') return 'The account changed. Try again.';
  // With reason logout_network_unavailable and code 40101 the sign-out text is shown; without a
  // known reason, 40101 gives "Your session expired. Sign in again."
  return textsByReason[error.reason ?? ''] ?? textsByCode[error.code] ?? fallback;
}

export function apiErrorMessage(context: LanguageContext, error: ServiceError, englishFallback: string): string {
  // The fallback serves English only: in Chinese an empty message stays empty.
  return context.isEnglish ? englishApiErrorMessage(error, englishFallback) : error.message;
}
