import { expect, test } from 'vitest';
import { BookDocument } from '../src/engine/book/book_document.ts';
import { corpus } from '../tools/corpus.ts';
import { longBooks } from './content/catalog/long_books.ts';
import { createService } from './create_service.ts';

test('every sample book is whole: its file opens, and holds its chapters', () => {
  const { catalog } = createService();
  const chapters = catalog.books.map((book) => {
    expect(catalog.describe(book).word_count).toBeGreaterThan(300);
    return BookDocument.open(book.file()).info.spine.length;
  });
  expect(chapters.filter((count) => count > 1)).toEqual([5, 5, 15]);
});

test.skipIf(!corpus)('the long novels are cut at their chapters', () => {
  const [, quijote, musketeers] = longBooks().map((book) => BookDocument.open(book.file()).info.spine.length);
  expect([quijote, musketeers]).toEqual([1 + 52 + 74, 1 + 67 + 1]);
});

test('a rating needs an account with a phone and 30 % of the book, and counts', async () => {
  const service = createService();
  const as = (token: unknown) => async (method: string, path: string, body?: object) => {
    const init = { method, headers: { authorization: `Bearer ${token}` }, ...(body && { body: JSON.stringify(body) }) };
    return (await service.fetch(`http://service.test/api/app/v1/${path}`, init)).json();
  };
  const { accounts } = service;
  const guest = as(accounts.create('guest', 'guest')['access_token']);
  const withoutPhone = as(accounts.create('registered', 'signed_in')['access_token']);
  const reader = as(accounts.openSession(accounts.register('+8613800000000'), 'signed_in')['access_token']);
  const rate = (call: typeof reader) => call('PUT', 'books/101/rating', { rating: 'poor' });
  const refusals = await Promise.all([guest, withoutPhone, reader].map(rate));
  expect(refusals.map(({ code }) => code)).toEqual([10401, 10402, 10301]);

  await reader('PUT', 'progress', { book_id: '101', cfi: '', percent: 30 });
  const before = (await reader('GET', 'books/101')).data;
  expect(before.my).toMatchObject({ progress: 0.3, can_rate: true, rating: null });
  expect((await rate(reader)).data).toMatchObject({
    mine: 'poor',
    rating: { poor_count: before.rating.poor_count + 1 },
  });
  await reader('DELETE', 'books/101/rating');
  expect((await reader('GET', 'books/101')).data).toEqual(before);
});
