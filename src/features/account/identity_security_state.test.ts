/*
 * Drives IdentitySecurityState without rendering it, against a service whose replies can be held,
 * lost or replaced. A test opens the state through sectionOf, starts a change, and meanwhile
 * answers the dialog or page that the change waits for. That is why changes and answers often run
 * together in Promise.all: awaiting the change first would wait forever. The checks then compare
 * the state's error and blocked flags with the toast, the callbacks or what the service keeps.
 */
import { expect, test, vi } from 'vitest';
import { localSmsCode } from '../../../service/attempts.ts';
import { Held, lost, replaced, unanswered } from '../../../service/trouble.ts';
import { fetchMe } from '../../data/session/account_calls.ts';
import { unavailableNativeAuthDriver } from '../../data/sign_in/native/native_auth_driver.ts';
import { FakeKits } from '../../data/sign_in/testing/fake_kits.ts';
import { phoneB } from '../../data/sign_in/testing/sign_in_in_tests.ts';
import { PhoneBindingState } from './forms/phone_binding_state.ts';
import { type IdentitySecurityOptions, IdentitySecurityState } from './identity_security_state.tsx';
import { AccountApp, refused } from './testing/account_in_tests.ts';

/**
 * Waits for the first load, because a change does nothing while the state has no identities.
 */
async function sectionOf(app: AccountApp, options?: IdentitySecurityOptions) {
  const page = app.open((context) => new IdentitySecurityState(context, app.session, options));
  await page.state.load();
  return page;
}

test('WeChat is linked and unlinked; backing out of either says nothing and changes nothing', async () => {
  const kits = new FakeKits();
  const app = await AccountApp.signedIn({ driver: await kits.driver() });
  const [onChanged, onBlockedChanged] = [vi.fn(), vi.fn()];
  const { state } = await sectionOf(app, { onChanged, onBlockedChanged });
  const wechat = () => state.identities?.forProvider('wechat');
  const link = async (errCode: number) => {
    // The count is taken before link starts, so the wait below sees this call and not an earlier
    // one.
    const [before, linking] = [kits.count('wechat.authorize'), state.link('wechat')];
    await vi.waitFor(() => expect(kits.count('wechat.authorize')).toBe(before + 1));
    // The answer returns the state value that the authorize call was given, so it can be told only
    // after that call.
    await kits.tell('wechat', 'authorization', {
      errCode,
      code: 'lin',
      state: kits.args['wechat.authorize']?.['state'],
    });
    await linking;
  };
  // Code -2 is WeChat's answer when the user cancels. Busy still goes on and off, hence [true,
  // false], but no error is left.
  await link(-2);
  expect([wechat(), state.error, onBlockedChanged.mock.calls.flat()]).toEqual([undefined, undefined, [true, false]]);
  await link(0);
  // Closing the dialog without a result counts as backing out; the identity is still there for the
  // next call.
  await Promise.all([state.unlink(wechat()!), app.answer('identity-unbind-confirm')]);
  // With canUnbind false the toast comes before any dialog, so there is nothing to answer here.
  await state.unlink({ ...wechat()!, canUnbind: false });
  expect(app.home.toast).toBe('Set up another sign-in method before unlinking this one.');
  // One call, from the successful link: the cancelled link changed nothing, and neither unlinking
  // got as far as a write.
  expect(onChanged).toHaveBeenCalledOnce();
  await Promise.all([state.unlink(wechat()!), app.answer('identity-unbind-confirm', true)]);
  expect([wechat(), app.account.identities?.length]).toEqual([undefined, 1]);
});

const pending = 'The result is pending. Refresh your sign-in methods before trying again.';

// The first three leave open whether the service carried out the removal, so the text asks for a
// refresh. The 403 with an HTML page belongs to them because it is not the service's own reply; a
// 409 from the service is a clear no and keeps its message.
test.each([
  ['no reply', unanswered, pending],
  ['a failure of the service', refused(503, 50000), pending],
  ['a gateway’s page', replaced(() => new Response('<html>', { status: 403 })), pending],
  ['a refusal', refused(409, 10410), 'refused 10410'],
])('an unlinking that meets %s says so', async (_, trouble, text) => {
  const app = await AccountApp.signedIn();
  // Linked directly at the service before the section loads, so that it appears as the second
  // item, items[1].
  app.device.service.accounts.bind(app.session.scope.userId!, { provider: 'wechat', subject: 'lin' });
  const { state } = await sectionOf(app);
  app.device.disturb('/me/identities/*', trouble);
  await Promise.all([state.unlink(state.identities!.items[1]!), app.answer('identity-unbind-confirm', true)]);
  // An ordinary failure leaves the section usable; blocked stays true only when the flow did not
  // close.
  expect([state.error, state.blocked]).toEqual([text, false]);
});

test('a tap before the capabilities have come waits for them; after their failure it is turned down', async () => {
  const app = await AccountApp.signedIn();
  // A maximum age of 0 keeps the answer fetched on the next line from serving the section, which
  // has to ask again and so runs into the held request.
  app.device.changeCapabilities({ cache_max_age: 0 });
  await app.device.login.currentPolicyCapabilities();
  const held = new Held();
  app.device.disturb('/auth/capabilities', held.trouble);
  // The tap happens while the capabilities are still held back.
  const editing = (await sectionOf(app)).state.editPhone();
  await held.arrived;
  held.release();
  await Promise.all([editing, app.answer('/phone')]);
  // An empty toast together with the answered form shows that the early tap was kept and not
  // turned down.
  expect(app.home.toast).toBe('');

  app.device.disturb('/auth/capabilities', lost);
  await (await sectionOf(app)).state.editPhone();
  expect(app.home.toast).toBe('Unavailable on this device. Use another sign-in method.');
});

test('a flow that would not close blocks the section until a retry closes it', async () => {
  const close = vi.fn(async () => {});
  const app = await AccountApp.signedIn({ driver: { ...unavailableNativeAuthDriver, close } });
  const { state } = await sectionOf(app);
  // The first rejection meets the end of the password flow and the second the first retry. After
  // that the mock falls back to its resolving default.
  close.mockRejectedValueOnce(new Error('open')).mockRejectedValueOnce(new Error('open'));
  await Promise.all([state.editPassword(), app.answer('/password')]);
  // Returns at once because the section is blocked, so no second form opens and none has to be
  // answered.
  await state.editPassword();
  expect([state.blocked, state.error]).toEqual([true, expect.stringContaining('before continuing')]);
  await state.retryClose();
  expect([state.blocked, state.error]).toEqual([true, 'Could not close authorization. Try again.']);
  await state.retryClose();
  expect([state.blocked, state.error]).toEqual([false, undefined]);
});

test('the page that asks for a phone closes with true once there is one, also when that reply was lost', async () => {
  const app = await AccountApp.signedIn();
  app.account.identities = [];
  // The page also accepts the phoneVerified flag of the session's user, so the session has to
  // learn that the phone is gone.
  await fetchMe(app.session);
  const { state, result } = await sectionOf(app, { phoneOnly: true });
  await state.editPassword();
  expect(app.home.toast).toBe('Verify and link a phone number first');
  // The form is closed without a phone having been saved. The page must then stay open, which the
  // next line checks by finding its layer.
  await Promise.all([state.editPhone(), app.answer('/phone')]);
  await app.home.layer('/page');

  const editing = state.editPhone();
  const form = await app.enter('/phone', PhoneBindingState);
  form.edit('newPhone', phoneB.slice(3));
  await form.sendNew();
  form.edit('newCode', localSmsCode);
  // The form gets no reply to its save, yet the phone is linked. The load that follows the form
  // finds it and closes the page.
  app.device.disturb('/me/identities', unanswered);
  await form.save();
  await Promise.all([editing, app.answer('/phone')]);
  expect(await result).toBe(true);
});
