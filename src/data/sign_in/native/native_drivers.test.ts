/*
 * Runs the combined driver against fake kits and a fake clock, and checks how authorizations end,
 * which calls reach the kits and in what order. Answers are set by channel and method, such as
 * `oneclick.setup`, and the fake records the calls and their arguments. An authorization is
 * started without being awaited wherever the clock or an event from a kit has to move it on. The
 * last group checks the page's geometry with plain numbers and needs no kit.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { MissingHostError } from '../../../platform/host_channel.ts';
import { AuthAttempt } from '../auth_replies.ts';
import { FakeKits, never } from '../testing/fake_kits.ts';
import { iosAgreementAlert } from './ios_agreement_alert.ts';
import { LoginLayout } from './login_layout.ts';

/**
 * The attempt and the fake answers share this state, which is how an answer is recognised as
 * belonging to the attempt.
 */
const [state, nonce] = ['s'.repeat(43), 'a'.repeat(64)];
const attempt = AuthAttempt.fromJson({
  attempt_id: crypto.randomUUID(),
  attempt_secret: state,
  expires_at: '2030-01-01',
  state,
  nonce,
});

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Also runs the promise callbacks that are waiting, so a pass of 0 lets a chain of answered calls
 * go on up to its next real wait without moving the clock.
 */
const pass = (milliseconds = 0) => vi.advanceTimersByTimeAsync(milliseconds);

/** The credential's fields, none, or the failure's message. */
function endOf(authorization: Promise<{ fields: object } | undefined>): Promise<unknown> {
  // Both outcomes are handled from the start, so an authorization that fails while the clock is
  // being moved is not reported as an unhandled rejection.
  return authorization.then(
    (credential) => credential?.fields,
    (error: Error) => error.message,
  );
}

test('a browser, and a native app that refuses or ignores the channels, have no driver', async () => {
  const kits = new FakeKits();
  // The first call is refused as if there were no host, and the later ones are never answered,
  // which covers both kinds of silence at once.
  const invoke = vi.spyOn(kits, 'invoke').mockRejectedValueOnce(new MissingHostError()).mockImplementation(never);
  const made = kits.driver();
  // The driver is not awaited before this: the calls that hang end by a time limit, and the fake
  // clock moves only here. One second must be enough for it.
  await pass(1000);
  expect([await made, invoke.mock.calls.length]).toEqual([undefined, 3]);
  vi.stubGlobal('window', {});
  expect(await kits.driver()).toBeUndefined();
});

test('no kit is touched without consent, and one that was used loses its leave although its page won’t close', async () => {
  const kits = new FakeKits();
  const driver = await kits.driver();
  kits.consent = false;
  expect(await driver.probeLoginAvailability(true, true)).toEqual({ oneclick: false, wechat: false });
  expect(await endOf(driver.authorize('wechat', attempt))).toBe('请先同意隐私政策');
  // With no authorization open, close goes to the one-tap driver. That one has not used its kit
  // yet, so even the release must make no call.
  await driver.close();
  expect(kits.calls).toEqual([]);

  kits.consent = true;
  const ended = endOf(driver.authorize('phoneOneclick', attempt));
  await pass();
  // The page refuses to close, so the first step of the revocation fails. The later steps must
  // still run, which the `allowed: false` sent to the kit proves.
  kits.answers['oneclick.dismiss'] = () => ({ result: false });
  await expect(driver.revokePrivacyConsent()).rejects.toThrow('授权页尚未关闭，请重试关闭');
  expect([await ended, kits.args['oneclick.setCollectionAllowed']]).toEqual([undefined, { allowed: false }]);
  // The consent flag still reads true here, but a revocation lasts for the driver's whole life.
  expect(await driver.probeLoginAvailability(true, true)).toEqual({ oneclick: false, wechat: false });
});

test('a probe that takes too long costs that method only, and its kit is released', async () => {
  const kits = new FakeKits();
  // setTimeout hands its third argument to resolve, so setup succeeds at 7000 ms, one second after
  // the probe has given up on it.
  kits.answers['oneclick.setup'] = () => new Promise((resolve) => setTimeout(resolve, 7000, { code: 8000 }));
  const probed = (await kits.driver()).probeLoginAvailability(true, true);
  await pass(6000);
  // At 6000 ms WeChat's result stands by itself, and the cache is not cleared yet because setup is
  // still running.
  expect([await probed, kits.count('oneclick.clearCache')]).toEqual([{ oneclick: false, wechat: true }, 0]);
  await pass(1000);
  // Once setup has returned, the abandoned preparation goes no further than the release: canVerify
  // is not asked, and the cache is cleared once.
  expect([kits.count('oneclick.canVerify'), kits.count('oneclick.clearCache')]).toEqual([0, 1]);
});

describe('one-tap', () => {
  test('a prepared kit is not set up again; its token is handed on as it came, and a close must follow', async () => {
    const kits = new FakeKits();
    const driver = await kits.driver();
    kits.answers['oneclick.authorize'] = () => ({ code: 6000, message: ' token ' });
    expect((await driver.probeLoginAvailability(true, false)).oneclick).toBe(true);
    // Empties the recorded calls in place, so that the list below holds just what follows the
    // probe. It has no setup in it, because the probe has done that.
    kits.calls.length = 0;
    expect(await endOf(driver.authorize('phoneOneclick', attempt))).toEqual({ login_token: ' token ' });
    // The first authorization has ended with a token but is not closed, and that alone keeps the
    // next one out.
    expect(await endOf(driver.authorize('phoneOneclick', attempt))).toBe('请先关闭当前授权');
    // Two closes at the same time share one run, so dismiss and the steps after it appear once in
    // the list.
    await Promise.all([driver.close(), driver.close()]);
    const steps = 'canVerify preLogin configurePage authorize dismiss setCollectionAllowed clearCache';
    expect(kits.calls).toEqual(steps.split(' ').map((step) => `oneclick.${step}`));
  });

  // The last column is the reader's message, or undefined for a cancel, which is no failure. A
  // token of blanks counts as none.
  test.each([
    ['setup', () => ({ code: 8004 }), '一键登录初始化失败，请使用短信登录'],
    ['canVerify', () => ({ result: false }), '当前网络或设备不支持一键登录，请使用短信登录'],
    ['preLogin', never, '一键登录超时，请使用短信登录'],
    ['configurePage', () => Promise.reject(new Error('crashed')), '一键登录暂不可用，请使用短信登录'],
    ['authorize', () => ({ code: 6000, message: '  ' }), '一键登录授权未完成，请使用短信登录'],
    ['authorize', () => ({ code: 6002 }), undefined],
  ])('ends well when %s does not (%#)', async (step, answer, end) => {
    const kits = new FakeKits();
    kits.answers[`oneclick.${step}`] = answer;
    const ended = endOf((await kits.driver()).authorize('phoneOneclick', attempt));
    // The preLogin that never answers has to time out within these three seconds, since nothing
    // moves the clock afterwards.
    await pass(3000);
    expect(await ended).toBe(end);
  });

  test('only the present page is heard, and its action comes once it has closed', async () => {
    const kits = new FakeKits();
    const driver = await kits.driver();
    const heard: unknown[] = [];
    driver.loginPageActions.listen((action) => heard.push(action));
    driver.loginAgreementChanges.listen((ticked) => heard.push(ticked));
    void driver.authorize('phoneOneclick', attempt);
    await pass();
    await driver.close();
    void driver.authorize('phoneOneclick', attempt);
    await pass();
    // Page 2 is open by now. The click and the event of page 1 must go unheard, and the tick on
    // page 2 gives the `true` in the result.
    await kits.tell('oneclick', 'viewClicked', { id: 'vuna-close-1' });
    await kits.tell('oneclick', 'pageEvent', { page: 1, code: 7 });
    await kits.tell('oneclick', 'pageEvent', { page: 2, code: 6 });

    // While the page won't close, the tap on `change` is not passed on. Once dismiss works again,
    // the tap on `method-password` is.
    kits.answers['oneclick.dismiss'] = () => ({ result: false });
    await kits.tap('change');
    await pass();
    delete kits.answers['oneclick.dismiss'];
    await kits.tap('method-password');
    await pass();
    expect(heard).toEqual([true, 'password']);
  });
});

describe('WeChat', () => {
  // Carries a good code but another attempt's state, so it must neither sign in nor end the wait
  // for the right answer.
  const foreign = { errCode: 0, code: 'theirs', state: 'another' };
  test.each([
    [[foreign, { errCode: 0, code: 'ours', state }], { code: 'ours', state }],
    [[{ errCode: -2, state }], undefined],
    [[{ errCode: 0, code: '', state }], '微信未完成授权，请重新选择登录方式'],
    [[foreign], '微信授权回调不匹配，请重新登录'],
    [[], '微信授权超时，请重新登录'],
  ])('after the answers %j', async (answers, end) => {
    const kits = new FakeKits();
    const ended = endOf((await kits.driver()).authorize('wechat', attempt));
    await pass();
    for (const answer of answers) await kits.tell('wechat', 'authorization', answer);
    // This is the whole time allowed for an answer. It changes nothing for the runs that have
    // ended, and ends the last two rows: with a mismatch where a foreign answer came, with a
    // timeout where none did.
    await pass(120_000);
    expect([await ended, kits.args['wechat.authorize']?.['state']]).toEqual([end, state]);
  });

  test('is not opened where it isn’t installed, nor after a close', async () => {
    const kits = new FakeKits();
    const driver = await kits.driver();
    const closed = endOf(driver.authorize('wechat', attempt));
    // Comes while the checks before opening are still under way, so the first run ends with
    // nothing and WeChat is not asked to authorize.
    await driver.close();
    kits.answers['wechat.isInstalled'] = () => false;
    expect([await closed, await endOf(driver.authorize('wechat', attempt))]).toEqual([
      undefined,
      '请先安装微信，或使用短信登录',
    ]);
    expect(kits.count('wechat.authorize')).toBe(0);
  });
});

describe('Apple', () => {
  test.each([
    [
      { identityToken: 'id', authorizationCode: 'code', state },
      { identity_token: 'id', authorization_code: 'code', state },
    ],
    [{ identityToken: 'id', authorizationCode: 'code', state: 'another' }, 'Apple 授权回调不匹配，请重新登录'],
    [{ cancelled: true }, undefined],
  ])('is asked with the service’s nonce, and answers %j', async (answer, end) => {
    const kits = new FakeKits();
    kits.answers['apple.authorize'] = () => answer;
    expect(await endOf((await kits.driver('ios')).authorize('apple', attempt))).toEqual(end);
    expect(kits.args['apple.authorize']).toMatchObject({ state, nonce });
  });

  test('is there on iOS only, and not again before its sheet is known to be gone', async () => {
    const kits = new FakeKits();
    expect(await (await kits.driver()).available('apple')).toBe(false);
    const driver = await kits.driver('ios');
    void driver.authorize('apple', attempt);
    // The sheet can't be cancelled, so close fails and the authorization stays open, which blocks
    // the next one.
    kits.answers['apple.cancel'] = () => false;
    await expect(driver.close()).rejects.toThrow('Apple 授权页尚未关闭，请关闭后重试');
    expect(await endOf(driver.authorize('apple', attempt))).toBe('请先关闭当前授权');
  });
});

describe('the frames', () => {
  const phone = { width: 390, height: 844, topInset: 44, bottomInset: 34, ios: false };

  test.each([
    [
      {},
      {
        privacy: { left: 45, top: 750 },
        other: { top: 702 },
        main: { top: 638 },
        change: { left: 291, top: 562 },
        slogan: { top: 598 },
      },
    ],
    [{ showWechat: true }, { wechat: { top: 638 }, main: { top: 572 } }],
    [
      { showWechat: true, ios: true },
      { apple: { top: 638 }, wechat: { top: 572 }, main: { top: 506 } },
    ],
    [{ textScale: 1.5 }, { effectiveHeight: 940, main: { height: 78 }, name: { height: 66 } }],
    [
      { privacyContentHeight: 67.5 },
      { main: { top: 614 }, logo: { left: 131, top: expect.closeTo(121.68) }, close: { top: 48 } },
    ],
  ])('of a phone with %j', (changes, frames) => {
    expect(LoginLayout.compute({ ...phone, ...changes })).toMatchObject(frames);
  });

  test('of the iOS alert keep both English buttons inside a narrow one', () => {
    // The alert is 280 - 48 = 232 wide. Inside margins of 24, the two buttons and a gap of 12 fill
    // it exactly: 61 + 12 + 111 = 184.
    const layout = LoginLayout.compute({ ...phone, width: 280, ios: true, english: true });
    const texts = { title: 'Terms', sentence: String, button: 'Agree & sign in', cancel: 'Cancel' };
    const { frames, cancelFrame } = iosAgreementAlert(layout, texts, (text) => ({
      width: text.length * 10,
      height: 20,
    }));
    expect([frames.superViewFrame, cancelFrame, frames.buttonFrame]).toEqual([
      [24, 333, 232, 188],
      [24, 116, 61, 48],
      [97, 116, 111, 48],
    ]);
  });
});
