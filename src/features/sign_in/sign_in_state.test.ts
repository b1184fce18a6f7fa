/*
 * Exercises SignInState with its forms and native methods, without drawing anything. SignInDevice
 * stands for the app and the service behind it, and disturb makes chosen requests fail, hang or
 * answer differently; FakeViewContext gives a navigator whose routes the tests close as a reader
 * would. open builds and starts a page, withCodeSent takes it as far as a typed code, and withKits
 * adds fake native kits. The checks read the page's state, the number of requests or kit calls,
 * and the value the login route closed with.
 */
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { localSmsCode } from '../../../service/attempts.ts';
import { failed } from '../../../service/replies.ts';
import { Held, lost, replaced } from '../../../service/trouble.ts';
import { FakeViewContext } from '../../app/testing/fake_view_context.ts';
import { FakeKits } from '../../data/sign_in/testing/fake_kits.ts';
import { altered, phoneA, phoneB, SignInDevice } from '../../data/sign_in/testing/sign_in_in_tests.ts';
import { termsUrl } from '../../ui/pages/legal_pages.tsx';
import { SignInState } from './sign_in_state.ts';

beforeEach(() => void vi.spyOn(console, 'debug').mockImplementation(() => {}));
// One test fakes the timeouts and another moves the clock, and neither may leak into the next.
afterEach(() => void vi.useRealTimers());

function open(app = new SignInDevice(), height = 844) {
  const context = new FakeViewContext('english');
  const { navigator } = context;
  const outcome = navigator.push('/login', () => null);
  // The page has to hold its own pushed route: closing it is what settles outcome.
  Object.assign(context, { route: navigator.top });
  const state = new SignInState(context, app.session, false);
  state.native.measured({ width: 390, height });
  state.start();
  onTestFinished(() => state.dispose());
  const answer = async (dialog: string, value?: unknown) => {
    // Waiting for the name keeps the value from going to the page itself before its dialog has
    // opened.
    await vi.waitFor(() => expect(navigator.top.name).toBe(dialog));
    navigator.top.close(value);
  };
  return { app, state, forms: state.forms, outcome, answer };
}

async function withCodeSent(app?: SignInDevice) {
  const page = open(app);
  page.state.setAgreed(true);
  await page.state.chooseMethod('sms');
  page.forms.setPhone(phoneA);
  await page.forms.sendSms();
  page.forms.setCode(localSmsCode);
  return page;
}

test('SMS is not called unavailable while that is unknown, and comes by itself after a failed request', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const app = new SignInDevice();
  app.disturb('/auth/capabilities', lost);
  const { state, forms } = open(app);
  expect([forms.smsEnabled, forms.whySmsIsUnavailable]).toEqual([false, undefined]);
  await vi.waitFor(() => expect(state.message?.[0]).toBe('暂时无法获取登录方式，可使用手机号密码登录'));
  expect(forms.whySmsIsUnavailable?.[0]).toBe('此登录方式暂未开通，请使用手机号密码登录');
  // Nothing here asks again: the passing of fake time brings the capabilities, and the load
  // message goes with their arrival.
  await vi.advanceTimersByTimeAsync(5000);
  await vi.waitFor(() => expect([forms.smsEnabled, state.message]).toEqual([true, undefined]));
});

test('nothing about the reader goes out before the agreement; a second tap opens no second dialog', async () => {
  const { app, state, forms, answer } = open();
  forms.setPhone(phoneA);
  // The first call enters the agreement overlay before it first waits, so the second finds that
  // name taken and ends with false.
  const sending = Promise.all([forms.sendSms(), forms.sendSms()]);
  await answer('login-agreement-dialog', false);
  expect(await sending).toEqual([false, false]);
  expect([state.agreed, state.message, app.requestsTo('/auth/attempts')]).toEqual([false, undefined, 0]);
});

test('a code never goes with another number, not even with the first one typed again', async () => {
  const { app, state, forms } = await withCodeSent();
  forms.setPhone(phoneB);
  // The code was given up at phoneB, and its number with it, so typing phoneA again brings neither
  // back.
  forms.setPhone(phoneA);
  expect([forms.texts.code, forms.secondsToResend]).toEqual(['', 0]);
  forms.setCode(localSmsCode);
  await forms.signInWithCode();
  expect([state.message?.[1], app.requestsTo('/verify')]).toEqual(['Request a code for this phone number first', 0]);
  // The countdown stands at 0, so this request does reach the service. Its refusal names a wait,
  // which fills the countdown again.
  await forms.sendSms();
  expect([state.message?.[1], forms.secondsToResend > 50]).toEqual(['Too many requests. Try again later.', true]);
});

test('Back waits for a form that is at work, then leads home with the number kept, then out', async () => {
  const { app, state, forms, outcome } = await withCodeSent();
  const held = new Held();
  app.disturb('/auth/attempts/*/verify', held.trouble);
  forms.setCode('000000');
  const signingIn = forms.signInWithCode();
  await held.arrived;
  // Verification is still held, so the coordinator is busy and the page stays on the form.
  await state.close();
  expect(state.method).toBe('sms');
  held.release();
  await signingIn;
  await state.close();
  expect([state.method, state.message, forms.texts]).toEqual([
    'home',
    undefined,
    { phone: phoneA, code: '', password: '' },
  ]);
  await state.close();
  expect(await outcome).toBe('cancelled');
});

test('a safe exit that fails shuts no door: the retry works once the network is back', async () => {
  const { app, state, forms, outcome } = await withCodeSent();
  // With this request lost, signing in ends in an unknown status, which blocks the page.
  app.disturb('/me', lost);
  app.disturb('/auth/logout', lost, 3);
  await forms.signInWithCode();
  await state.safeExit();
  expect([state.blocked, state.message?.[0]]).toEqual([true, '退出登录需要联网，当前仍保留本机登录状态']);
  await state.retryStatus();
  expect(await outcome).toBe('success');
});

test('a page that goes leaves the coordinator to the one that came after it', () => {
  const first = open();
  const { app } = open(first.app);
  const { deviceSelector } = app.login;
  // By now the second page's selector is in place, so the first must not put the old one back.
  first.state.dispose();
  // The check that deviceSelector exists keeps two undefined values from passing as equal.
  expect(deviceSelector && app.login.deviceSelector === deviceSelector).toBe(true);
});

describe('inside a native app', () => {
  async function withKits(prepare: (kits: FakeKits, app: SignInDevice) => void = () => {}, height?: number) {
    const kits = new FakeKits();
    const app = new SignInDevice({ driver: await kits.driver() });
    // Before the page opens, as starting it may already call the kits or the service.
    prepare(kits, app);
    const page = open(app, height);
    const shown = (times: number) => vi.waitFor(() => expect(kits.count('oneclick.authorize')).toBe(times));
    return { ...page, kits, shown };
  }

  test('the carrier’s page comes by itself and signs in, also when its attempt has run out meanwhile', async () => {
    const { app, outcome } = await withKits((kits, { service }) => {
      // The attempt runs for 20 seconds and the carrier's answer moves the clock on by 30, so it
      // comes at least 10 seconds too late. Signing in then takes a second attempt, hence the 2
      // below.
      service.disturb('/api/app/v1/auth/attempts', altered({ expires_at: new Date(Date.now() + 20_000) }));
      kits.answers['oneclick.authorize'] = () => (
        vi.setSystemTime(Date.now() + 30_000),
        { code: 6000, message: phoneA }
      );
    });
    expect([await outcome, app.requestsTo('/auth/attempts')]).toEqual(['success', 2]);
  });

  test('it makes way for a form and for an agreement, comes back after each, and can close the page', async () => {
    const { kits, state, shown, answer, outcome } = await withKits();
    await shown(1);
    // Even a busy coordinator does not disable the page while the native one is up.
    expect(state.disabled).toBe(false);
    await kits.tell('oneclick', 'pageEvent', { page: 1, code: 6 });
    await kits.tap('change');
    await vi.waitFor(() => expect([state.method, state.agreed]).toEqual(['sms', true]));
    await state.close();
    await shown(2);

    void state.openLegal(termsUrl);
    await answer('/legal/terms');
    await shown(3);
    // Three showings against two dismissals: the last page is still up.
    expect([state.message, kits.count('oneclick.dismiss')]).toEqual([undefined, 2]);
    await kits.tap('close');
    expect(await outcome).toBe('cancelled');
  });

  test('its WeChat button leads through the agreement into WeChat', async () => {
    const { kits, shown, answer, outcome } = await withKits();
    await shown(1);
    await kits.tap('wechat');
    await answer('login-agreement-dialog', true);
    await vi.waitFor(() => expect(kits.count('wechat.authorize')).toBe(1));
    await kits.tell('wechat', 'authorization', {
      errCode: 0,
      code: 'lin',
      state: kits.args['wechat.authorize']?.['state'],
    });
    expect(await outcome).toBe('success');
  });

  test('a page that won’t close holds up what lies beneath it, until it does', async () => {
    const { kits, state, shown } = await withKits();
    await shown(1);
    // A dismissal that is not confirmed makes makeWay say no, so chooseMethod stops before it
    // changes the method.
    kits.answers['oneclick.dismiss'] = () => ({ result: false });
    await state.chooseMethod('password');
    expect([state.method, state.message?.[0]]).toEqual(['home', '授权页关闭未确认，请重试']);
    delete kits.answers['oneclick.dismiss'];
    await state.chooseMethod('password');
    expect([state.method, state.message]).toEqual(['password', undefined]);
  });

  test('the daily limit ends one-tap for this page', async () => {
    const { kits, state } = await withKits((_, app) =>
      app.disturb(
        '/auth/attempts',
        replaced(() => failed(429, 10436, '已达上限')),
      ),
    );
    await vi.waitFor(() => expect(state.native.oneClickRefused).toBe(true));
    // The refusal is remembered, so a further tap opens no kit and leaves the service's own words
    // showing.
    await state.native.signIn('phoneOneclick');
    expect([state.message?.[0], kits.count('oneclick.authorize')]).toEqual(['已达上限', 0]);
  });

  test('a low screen gets the SMS form instead', async () => {
    const { kits, state } = await withKits(undefined, 700);
    await vi.waitFor(() => expect(state.native.enabled('phoneOneclick')).toBe(true));
    // At a height of 700, against the 844 that open uses by default, one-tap is enabled but gives
    // way to the form.
    await state.native.signIn('phoneOneclick');
    expect([state.method, state.message?.[0], kits.count('oneclick.authorize')]).toEqual([
      'sms',
      '当前显示尺寸请使用验证码登录',
      0,
    ]);
  });

  test('no kit is touched while newer agreements wait', async () => {
    const { kits, app, state } = await withKits((_, device) => {
      device.changeCapabilities({ terms_version: '2027-01-01' });
      device.setup.policyUpdatePresenter = async () => false;
    });
    // The presenter's false ends the run as cancelled before the kits get a call, though WeChat
    // counts as enabled.
    await vi.waitFor(() => expect(app.login.phase).toBe('cancelled'));
    expect([state.native.enabled('wechat'), state.message, kits.calls]).toEqual([true, undefined, []]);
  });
});
