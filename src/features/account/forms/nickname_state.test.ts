/*
 * Checks which names are accepted, and that a save stops when the signed-in account is not the one
 * being edited.
 */
import { expect, test } from 'vitest';
import { fetchMe } from '../../../data/session/account_calls.ts';
import { AccountApp } from '../testing/account_in_tests.ts';
import { NicknameState, validateNickname } from './nickname_state.ts';

test.each([
  ['   ', 'Use'],
  [` ${'📚'.repeat(24)}\n`, undefined],
  ['a'.repeat(25), 'Use'],
  ['a\tb', 'Display'],
  ['a\u202Eb', 'Display'],
  ['a\u2067b', 'Display'],
  ['a\u200Bb', undefined],
])('the name %j: %s', (name, firstWord) => {
  // The first word tells the two complaints apart: "Use" for length, "Display" for characters. The
  // 24 emoji pass although they take 48 UTF-16 units.
  expect(validateNickname(name, true)?.split(' ')[0]).toBe(firstWord);
});

test('a name is never saved to another account than the one it was typed for', async () => {
  const app = await AccountApp.signedIn();
  // Only the id differs from the real profile, enough to look like another account.
  const me = { ...(await fetchMe(app.session)), id: 'another' };
  const { state } = app.open((context) => new NicknameState(context, app.session, me));
  state.edit('Lin');
  await state.save();
  expect([state.error, app.account.nickname]).toEqual(['The account changed. Try again.', undefined]);
});
