/*
 * Puts the phone and password form states through their paces against a simulated device and
 * service. A test signs in, opens a form, disturbs one path with a chosen reply and acts, then
 * compares the error, lock and countdown with what was expected. Several tests also count
 * requests, because what matters there is that a code or a write is not sent twice.
 */
import { describe, expect, test, vi } from 'vitest';
import { localSmsCode } from '../../../../service/attempts.ts';
import { replaced, unanswered } from '../../../../service/trouble.ts';
import { phoneB } from '../../../data/sign_in/testing/sign_in_in_tests.ts';
import { AccountApp, refused } from '../testing/account_in_tests.ts';
import { PhoneBindingState } from './phone_binding_state.ts';
import { SecurityPasswordState } from './security_password_state.ts';

const newPhone = phoneB.slice(3);

describe('the phone page', () => {
  // The number goes in before its code is requested. Clearing the log last leaves out the requests
  // made so far, so the counts below cover what save sends.
  async function filledIn() {
    const app = await AccountApp.signedIn();
    const page = await app.openForm(PhoneBindingState);
    page.state.edit('newPhone', newPhone);
    await page.state.sendOld();
    await page.state.sendNew();
    page.state.edit('currentCode', localSmsCode);
    page.state.edit('newCode', localSmsCode);
    app.device.service.clearLog();
    return { app, ...page };
  }

  test('verifies each code once, however often the write is refused', async () => {
    const { app, state, result } = await filledIn();
    app.device.disturb('/me/phone/change', refused(429, 10412));
    await state.save();
    expect(state.error).toBe('refused 10412');
    await state.save();
    // Both verifications come from the first save, one for each code. The second save reuses their
    // results and repeats just the write.
    expect([await result, app.home.toast, app.device.requestsTo('/verify')]).toEqual([true, 'Phone number changed', 2]);
    expect(app.account.identities).toMatchObject([{ subject: phoneB }]);
  });

  test('verifies again what the service no longer accepts', async () => {
    const { app, state } = await filledIn();
    app.device.disturb('/me/phone/change', refused(403, 10408));
    await state.save();
    await state.save();
    // The first save verifies twice and has its write refused. The second asks for one
    // verification more and ends before the write, which makes 3 and 1.
    expect([app.device.requestsTo('/verify'), app.device.requestsTo('/change')]).toEqual([3, 1]);
  });

  test('keeps a countdown for each number, and no code for another one', async () => {
    const { state } = await filledIn();
    state.edit('newPhone', '13700137000');
    // The slot follows the typed number: the new number has no wait of its own, while the first
    // one's countdown runs on and is found again below.
    expect([state.texts.newCode, state.remaining(state.newSlot), state.canSave]).toEqual(['', 0, false]);
    state.edit('newPhone', newPhone);
    expect(state.remaining(state.newSlot)).toBeGreaterThan(50);
  });

  test.each([
    ['no reply', unanswered],
    ['a failure of the service', refused(503, 50000)],
    ['a gateway’s page', replaced(() => new Response('<html>'))],
  ])('sends nothing more after %s', async (_, trouble) => {
    const { app, state } = await filledIn();
    app.device.disturb('/me/phone/change', trouble);
    await state.save();
    await state.save();
    // The write may have gone through in these cases, so the form stays locked although the action
    // is over, and the second save adds no request.
    expect([state.locked, state.busy, app.device.requestsTo('/change')]).toEqual([true, false, 1]);
    expect(state.error).toContain('The result is pending');
  });

  test('locks until the time that a refusal names', async () => {
    const { app, state } = await filledIn();
    // The date lies 86,400,000 ms ahead, which is one day.
    const until = (app.account.phoneChangeAvailableAt = new Date(Date.now() + 86_400_000).toISOString());
    await state.save();
    expect([state.coolingUntil, state.locked]).toEqual([new Date(until), true]);
  });

  test('is not left busy by a flow that has ended', async () => {
    const { state, coordinator } = await filledIn();
    // The check at the start of an action throws once the flow is closed, and that must end as an
    // ordinary failure.
    await coordinator.close();
    await state.save();
    expect([state.error, state.locked]).toEqual(['The account changed. Try again.', false]);
  });
});

describe('the password page', () => {
  // A wait of up to 300 seconds is taken over; 301 is past that limit and starts no countdown.
  test.each([
    [30, 30],
    [301, 0],
  ])('counts down from a refusal’s wait of %i s: %i', async (wait, seconds) => {
    const app = await AccountApp.signedIn();
    const { state } = await app.openForm(SecurityPasswordState);
    app.device.disturb('/auth/sms/send', refused(429, 10412, { retry_after: wait }));
    expect([await state.sendCode(), state.remaining('current'), state.error]).toEqual([
      false,
      seconds,
      'refused 10412',
    ]);
  });

  test('saves the password as typed, and repeats only the storing when the device could not keep the tokens', async () => {
    const app = await AccountApp.signedIn();
    const { state, result } = await app.openForm(SecurityPasswordState);
    await state.sendCode();
    state.edit('code', localSmsCode);
    const canSave = (password: string, confirmation = password) => {
      state.edit('password', password);
      state.edit('confirmation', confirmation);
      return state.canSave;
    };
    // Eight letters lack a digit, and the second pair differs by its spaces. The last call also
    // leaves the texts in place that save sends below.
    expect([canSave('abcdefgh'), canSave(' chapter9 ', 'chapter9'), canSave(' chapter9 ')]).toEqual([
      false,
      false,
      true,
    ]);

    // The service has changed the password by then, and only the device fails to keep the tokens.
    // That is why the count for the change stays at 1 after two saves.
    vi.spyOn(app.session.vault, 'saveTokens').mockResolvedValueOnce(false);
    await state.save();
    expect([state.error, state.locked]).toEqual(['Could not save the updated sign-in credentials. Try again.', false]);
    await state.save();
    expect([await result, app.home.toast, app.device.requestsTo('/change')]).toEqual([true, 'Password changed', 1]);
    expect(app.device.service.accounts.hasPassword(app.session.scope.userId!, ' chapter9 ')).toBe(true);
  });
});
