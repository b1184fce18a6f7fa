import { expect, test, vi } from 'vitest';
import { FakeViewContext } from '../../app/testing/fake_view_context.ts';
import { guestData } from '../../data/records/guest_data.ts';
import { phoneB, SignInDevice } from '../../data/sign_in/testing/sign_in_in_tests.ts';
import { ensureRegistered, ensureVerifiedPhone } from './entry_points.tsx';

function screenOf(app: SignInDevice) {
  const context = new FakeViewContext('english', { session: app.session });
  const shows = (name: string) => vi.waitFor(() => expect(context.navigator.top.name).toBe(name));
  const closeTop = (result?: unknown) => context.navigator.top.close(result);
  return { context, shows, closeTop };
}

test('two callers get one page, and only the first its result; afterwards nothing is asked', async () => {
  const app = new SignInDevice();
  const { context, closeTop } = screenOf(app);
  const outcomes = Promise.all([ensureRegistered(context, 'review'), ensureRegistered(context, 'review')]);
  await app.bySms();
  closeTop('success');
  expect(await outcomes).toEqual(['success', 'cancelled']);
  expect([await ensureRegistered(context, 'profile'), context.navigator.canPop]).toEqual(['success', false]);
});

test('a guest with records is told of them on the way from the profile only', async () => {
  const app = new SignInDevice();
  guestData.markOwnerHasVocab(app.session.localScope.userId, true);
  const { context, shows, closeTop } = screenOf(app);
  const dismissed = ensureRegistered(context, 'profile');
  await shows('guest-learning-login-dialog');
  closeTop();
  expect([await dismissed, context.navigator.canPop]).toEqual(['cancelled', false]);

  const stillGuest = ensureRegistered(context, 'review');
  await shows('/login');
  closeTop('success');
  expect(await stillGuest).toBe('unavailable');
});

test('whoever has just signed in or bound a phone is asked to confirm again', async () => {
  const app = new SignInDevice();
  const { context, closeTop } = screenOf(app);
  const { accounts } = app.service;
  const bindPhone = vi.fn(async () => false);
  const first = ensureVerifiedPhone(context, bindPhone);
  await app.bySms();
  closeTop('success');
  expect([await first, await ensureVerifiedPhone(context, bindPhone)]).toEqual(['requiresConfirmation', 'success']);

  const userId = app.session.scope.userId!;
  accounts.get(userId).identities = [];
  expect(await ensureVerifiedPhone(context, bindPhone)).toBe('cancelled');
  bindPhone.mockResolvedValueOnce(true);
  expect(await ensureVerifiedPhone(context, bindPhone)).toBe('unavailable');
  bindPhone.mockImplementation(async () => (accounts.bind(userId, { provider: 'phone', subject: phoneB }), true));
  expect(await ensureVerifiedPhone(context, bindPhone)).toBe('requiresConfirmation');
});
