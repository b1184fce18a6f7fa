/*
 * Words the failures of a book's page for its readers. Each function sorts the error by its class,
 * and two of them by the service's code as well, then picks a Chinese and an English text. Opening
 * and rating share one helper and differ in their wording.
 */
import { apiErrorMessage } from '../../../app/api_error_message.ts';
import type { LanguageContext } from '../../../common/app_language.ts';
import { TimeoutError } from '../../../common/async/time_limit.ts';
import { ApiException } from '../../../data/api/api_exception.ts';
import { serviceCode } from '../../../data/api/service_code.ts';
import { TransportError } from '../../../data/api/transport_error.ts';
import { ratingHint } from '../../../ui/books/rating_choice_row.tsx';

const unreachable = '无法连接服务，请检查网络后重试';

export function loadErrorText(context: LanguageContext, error: unknown): string {
  const { tr } = context;
  // Tested before the service's errors, because a request without an answer has no code or message
  // to show.
  if (isLostConnection(error))
    return tr(unreachable, "Couldn't reach the service. Check your connection and try again.");
  if (!(error instanceof ApiException)) return tr('加载失败', "Couldn't load");
  // For an unknown book the Chinese text is the service's own message; English has a fixed
  // sentence in its place.
  return error.code === serviceCode.unknownBook
    ? tr(error.message, 'This book is unavailable.')
    : apiErrorMessage(context, error, 'Could not load this book.');
}

export function openErrorText(context: LanguageContext, error: unknown): string {
  return failureText(context, error, '打开失败', 'Could not open the book. Try again.');
}

export function rateErrorText(context: LanguageContext, error: unknown): string {
  // Having read too little is no failure, so the reader gets the hint on how to be able to rate.
  if (error instanceof ApiException && error.code === serviceCode.readTooLittle) return ratingHint(context);
  return failureText(context, error, '评价失败', 'Could not rate the book. Try again.');
}

export function removeErrorText({ tr }: LanguageContext): string {
  return tr('移出失败，请稍后重试', "Couldn't remove. Try again later.");
}

/** Only the service's messages are meant for readers; other errors speak technical English. */
function failureText(context: LanguageContext, error: unknown, chinese: string, english: string): string {
  if (error instanceof ApiException)
    return context.tr(`${chinese}：${error.message}`, apiErrorMessage(context, error, english));
  // The Chinese text adds the cause of a lost connection after the colon; the English one stays
  // the same for both cases.
  return context.tr(isLostConnection(error) ? `${chinese}：${unreachable}` : chinese, english);
}

/**
 * A timeout counts as well: for the reader, no answer in time is the same as no connection.
 */
function isLostConnection(error: unknown): boolean {
  return error instanceof TransportError || error instanceof TimeoutError;
}
