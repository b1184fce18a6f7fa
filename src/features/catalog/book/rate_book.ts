import { CoreScope } from '../../../app/core_scope.ts';
import { ensureRegistered, ensureVerifiedPhone } from '../../../app/routes.tsx';
import { logFailure } from '../../../common/debug_log.ts';
import { StateError } from '../../../common/errors.ts';
import { asObject, type JsonObject } from '../../../common/json_values.ts';
import { BookSummary, bookSummaryToJson } from '../../../data/catalog/book_summary.ts';
import { BookDetail, ratingFrom } from '../../../data/library/book_detail.ts';
import type { AuthOutcome } from '../../../data/sign_in/auth_provider.ts';
import { hasConfirmedRegisteredSession } from '../../../data/sign_in/sign_in_setup.ts';
import { ratingHint } from '../../../ui/books/rating_choice_row.tsx';
import type { ViewContext } from '../../../ui/view_context.ts';

export interface RatingWish {
  readonly bookId: string;
  readonly rating: string;
  /** Takes that rating back. */
  readonly withdraw?: boolean;
  /** False once the screen that asked has gone. */
  readonly isWanted: () => boolean;
  /** Gets the book as it is read anew, and again with the change. */
  readonly onDetail: (detail: BookDetail) => void;
  readonly toast: (text: string) => void;
}

/**
 * Rates a catalogue book, through the sign-in if need be; for that, `context` must be the topmost route's. True when
 * the service has taken it. Refusals are told here; failures are thrown, for the screen to word.
 */
export async function rateBook(context: ViewContext, wish: RatingWish): Promise<boolean> {
  const { bookId, rating, withdraw = false, isWanted, onDetail } = wish;
  const { session, library, catalogRepository: catalog, promptStore } = CoreScope.of(context);
  const refuse = (text: string) => {
    wish.toast(text);
    return false;
  };

  const wasReady = hasConfirmedRegisteredSession(session) && (withdraw || session.tokens?.pair.user.phoneVerified);
  let outcome: AuthOutcome | undefined = 'success';
  if (!withdraw) outcome = await ensureVerifiedPhone(context);
  // Not for an account: while the sign-in's code is on its way, any other tap would end this.
  else if (!wasReady) outcome = await ensureRegistered(context, 'review');
  if (!outcome || outcome === 'cancelled' || outcome === 'unavailable' || !isWanted()) return false;

  const { scope } = session;
  // The service judges by the place it knows, and is told only after a pause. An upload under way has an older place.
  if (!(await library.flushReadingProgress())) await library.flushReadingProgress();
  const detail = BookDetail.fromJson(await catalog.book(bookId));
  scope.check(session);
  if (!isWanted()) return false;
  onDetail(detail);

  // It may be another account now, with a rating of its own.
  if (!wasReady || outcome === 'requiresConfirmation')
    return refuse(context.tr('账号已验证，请再次选择评价', 'Account verified. Select your rating again.'));

  const { my } = detail;
  if (withdraw) {
    if (my.rating !== rating) return refuse(context.tr('评价已更新，请再次确认', 'Rating changed. Confirm again.'));
    await catalog.deleteRating(bookId);
    scope.check(session);
    onDetail(detail.copyWith({ my: my.copyWith({ rating: undefined }) }));
    return true;
  }

  if (!my.canRate && (my.progress ?? 0) < ratingFrom) {
    // Telling this reader to read on would be wrong: another try is all it takes.
    if ((library.pendingReadingPosition(bookId)?.fraction ?? 0) >= ratingFrom) throw new StateError('阅读进度尚未同步');
    return refuse(ratingHint(context));
  }
  const reply = await catalog.putRating(bookId, rating);
  scope.check(session);
  onDetail(withRating(detail, reply, rating));
  await promptStore.markRatingPrompted(bookId).catch(logFailure('A rating was not noted'));
  return true;
}

function withRating(detail: BookDetail, reply: JsonObject, chosen: string): BookDetail {
  const figures = asObject(reply['rating']);
  return detail.copyWith({
    book: figures ? BookSummary.fromJson({ ...bookSummaryToJson(detail.book), rating: figures }) : detail.book,
    my: detail.my.copyWith({ rating: typeof reply['mine'] === 'string' ? reply['mine'] : chosen, canRate: true }),
  });
}
