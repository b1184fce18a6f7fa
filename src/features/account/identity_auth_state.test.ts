/*
 * Checks how an owner proves the account again: which methods are offered, what a failed attempt
 * leaves behind, and how a failed loading recovers. The tests drive the state through the same
 * calls as the page, beginning with start, since no method can be selected until that has loaded.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { localSmsCode } from '../../../service/attempts.ts';
import { lost } from '../../../service/trouble.ts';
import { IdentityTicket } from '../../data/sign_in/auth_replies.ts';
import { phoneA } from '../../data/sign_in/testing/sign_in_in_tests.ts';
import type { ViewContext } from '../../ui/view_context.ts';
import type { SecurityFormInputs } from './forms/security_form_state.ts';
import { IdentityAuthState } from './identity_auth_state.ts';
import { AccountApp } from './testing/account_in_tests.ts';

/**
 * Fixes the operation, so that openForm can build this state from the inputs it gives to the other
 * forms.
 */
class BeforeDeletion extends IdentityAuthState {
  constructor(context: ViewContext, inputs: SecurityFormInputs) {
    super(context, { ...inputs, operation: 'delete_account' });
  }
}

test('a wrong password gives no ticket; a code for the account’s number does', async () => {
  const app = await AccountApp.signedIn();
  const { state, result } = await app.openForm(BeforeDeletion);
  await state.start();
  state.select('phoneOneclick');
  // One-tap verification is offered for the linked number but unavailable here, so select ignores
  // it and the password stays chosen.
  expect([state.providers, state.selected]).toEqual([['password', 'phoneSms', 'phoneOneclick'], 'password']);
  state.edit('password', 'wrong4ever');
  await state.submit();
  expect([state.error, app.home.navigator.canPop]).toEqual(['Incorrect phone number or password.', true]);

  state.select('phoneSms');
  state.edit('code', '111111');
  state.edit('phone', '12800138000');
  // Typing a number clears the code entered before it, and this number is not accepted as a phone
  // number.
  expect([state.canSend, state.texts.code]).toEqual([false, '']);
  state.edit('phone', phoneA.slice(3));
  // The entries run from left to right: sending starts the countdown, which turns canSend from
  // true to false.
  expect([state.canSend, await state.sendCode(), state.canSend]).toEqual([true, true, false]);
  state.edit('code', localSmsCode);
  await state.submit();
  expect(await result).toBeInstanceOf(IdentityTicket);
});

test('an account that has only Apple is offered nothing on Android', async () => {
  const app = await AccountApp.signedIn();
  // With neither a password nor a number, Apple is the one method left, and that is offered on iOS
  // alone.
  Object.assign(app.account, { identities: [], passwordHash: undefined });
  app.device.service.accounts.bind(app.session.scope.userId!, { provider: 'apple', subject: 'lin' });
  const { state } = await app.openForm(BeforeDeletion);
  await state.start();
  expect([state.providers, state.selected]).toEqual([[], undefined]);
  expect(state.error).toBe('Your linked verification method is unavailable. Try again later.');
});

test('methods that could not be loaded are asked for again', async () => {
  const app = await AccountApp.signedIn();
  const { state } = await app.openForm(BeforeDeletion);
  // Only the timeouts are faked, so five seconds of waiting pass at once while the other clocks
  // run on.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  app.device.disturb('/auth/capabilities', lost);
  await state.start();
  expect([state.error, state.selected]).toEqual(['Network unavailable. Try again later.', undefined]);
  await vi.advanceTimersByTimeAsync(5000);
  await vi.waitFor(() => expect([state.error, state.selected]).toEqual([undefined, 'password']));
});
