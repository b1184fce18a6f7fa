import { expect, test, vi } from 'vitest';
import { BookDetail, BookMine } from '../../../data/library/book_detail.ts';
import { MoreState } from './more_state.ts';

/** The service answers each request for the details when the test says so. */
function opened() {
  const requests: { resolve: (detail: BookDetail) => void; reject: (error: Error) => void }[] = [];
  const book = {
    rating: undefined,
    progressAllowsRating: false,
    loadDetail: () => new Promise<BookDetail>((resolve, reject) => requests.push({ resolve, reject })),
    onRatingFound: vi.fn(),
    submitRating: vi.fn(async () => true),
  };
  const answer = async (index: number, rating: string | Error) => {
    if (rating instanceof Error) requests[index]!.reject(rating);
    else requests[index]!.resolve(new BookDetail({ description: `reply ${index}`, my: new BookMine({ rating }) }));
    await new Promise((resolve) => setTimeout(resolve));
  };
  return { state: new MoreState(book), book, answer };
}

test('details that failed can be asked for again, and bring the rating given earlier', async () => {
  const { state, book, answer } = opened();
  await answer(0, new Error('Offline.'));
  expect([state.loading, state.detail.error !== undefined, state.ratingAllowed]).toEqual([false, true, false]);
  void state.load();
  await answer(1, 'fair');
  expect([state.detail.error, state.rating, state.ratingAllowed]).toEqual([undefined, 'fair', true]);
  expect(book.onRatingFound).toHaveBeenCalledWith('fair');
});

test('no reply puts the old rating back after a new one was accepted', async () => {
  const { state, book, answer } = opened();
  await state.rate('good');
  await answer(1, 'poor');
  await answer(0, 'poor');
  expect([state.rating, state.detail.value?.description]).toEqual(['good', 'reply 1']);
  expect(book.onRatingFound).not.toHaveBeenCalled();
});

test('one rating is sent at a time, never the present one, and a refused one changes nothing', async () => {
  const { state, book, answer } = opened();
  await answer(0, 'fair');
  book.submitRating.mockResolvedValue(false);
  await Promise.all(['fair', 'good', 'poor'].map((choice) => state.rate(choice)));
  expect(book.submitRating.mock.calls).toEqual([['good']]);
  expect([state.rating, state.submitting]).toEqual(['fair', false]);
});
