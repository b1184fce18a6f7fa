import { apiErrorMessage } from '../../app/api_error_message.ts';
import type { LanguageContext } from '../../common/app_language.ts';
import { ApiException, UnreadableReply } from '../../data/api/api_exception.ts';

/** The service's own words where it had any, else `unreachable`. */
export function failureText(
  context: LanguageContext,
  error: unknown,
  englishFallback: string,
  unreachable = context.tr('网络不可用，请稍后重试', 'Network unavailable. Try again later.'),
): string {
  return error instanceof ApiException ? apiErrorMessage(context, error, englishFallback) : unreachable;
}

/** A write that failed like this may have had its effect all the same. */
export function leavesInDoubt(error: unknown): boolean {
  if (!(error instanceof ApiException) || error instanceof UnreadableReply) return true;
  // The service has answered; only storing its answer is to be repeated.
  if (error.reason === 'credential_local_save_pending') return false;
  return error.code === -1 || (error.status ?? 0) >= 500;
}
