/*
 * Tests the appeals state against a simulated service, along with the pause timer and the
 * validation rules. Most cases start from an account whose translation is paused, disturb a
 * request or change the service's records directly, and then compare what the state shows with
 * what was filed. The timer test runs on fake time instead.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { appealsOf, pauseTranslation } from '../../../../service/calls/translation_appeals.ts';
import { lost, unanswered } from '../../../../service/trouble.ts';
import { ServiceConnection } from '../../../data/testing/service_connection.ts';
import { HttpTranslationPolicyRepository } from '../../../data/translate/translation_policy_repository.ts';
import { appLifecycle } from '../../../platform/app_lifecycle.ts';
import { english } from '../../../ui/testing/languages.ts';
import { contactValidation, contentValidation } from './appeal_rules.ts';
import { AppealsState, type AppealsSubject } from './appeals_state.ts';
import { PauseEndTimer } from './pause_end_timer.ts';

const path = '/api/app/v1/translation';
const day = 86_400_000;

// The timer test switches to fake timers, which would otherwise stay on for the tests after it.
afterEach(() => vi.useRealTimers());

/**
 * Prepares a session with a pause of one day. Each call of open gives a separate, loaded state
 * with a draft in it, like a page opened anew; filed is the service's own list, so tests can both
 * inspect and alter it.
 */
async function pausedAccount() {
  const { session, service, client } = new ServiceConnection();
  await session.restore();
  const restrictionId = pauseTranslation(service, session.scope.userId!, day);
  const policy = new HttpTranslationPolicyRepository(session, client);
  const open = async (subject: AppealsSubject = { restrictionId }) => {
    const state = new AppealsState(policy, session, subject);
    await state.load();
    // The blanks around the text let the tests see that it is trimmed before it is sent.
    state.edit({ content: ' I only read a lot. ' });
    return state;
  };
  return { session, service, open, filed: appealsOf(service, session.scope.userId!) };
}

test('a write whose reply was lost is done once when it is tried again, and anew when its text has changed', async () => {
  const { service, open, filed } = await pausedAccount();
  const state = await open();
  service.disturb(`${path}/appeals`, unanswered);
  await state.submit();
  expect([state.appeal, state.error]).toEqual([undefined, expect.any(Error)]);
  await state.submit();
  // One filed appeal after two submits shows that the first did arrive and that the second was
  // recognized as its repetition.
  expect([state.appeal?.content, state.error, filed.length]).toEqual(['I only read a lot.', undefined, 1]);
  // The contact was left empty, so its type is not filed, although the field starts as "email".
  expect(Object.keys(filed[0]!)).not.toContain('contact_type');

  service.disturb(`${path}/appeals/*/messages`, unanswered);
  // The reply to "first" is lost, yet both texts end up in the appeal: the changed text must get a
  // new key, or "second" would pass for a repetition. The state takes such short texts because
  // only the form checks length.
  for (const supplement of ['first', 'second']) {
    state.edit({ supplement });
    await state.supplement(state.appeal!);
  }
  expect(state.appeal?.messages.map(({ content }) => content)).toEqual(['first', 'second']);
});

test('a write has succeeded although the refresh after it is lost', async () => {
  const { service, open } = await pausedAccount();
  const state = await open();
  await state.submit();
  state.edit({ supplement: 'More details here.' });
  // Hits the reading of the appeal that follows the write. The message count of 1 then comes from
  // the write's own reply.
  service.disturb(`${path}/appeals/*`, lost);
  await state.supplement(state.appeal!);
  expect([state.error, state.fields.supplement, state.appeal?.messages.length]).toEqual([undefined, '', 1]);
});

test('a conflict brings into view what the service has, under the error', async () => {
  const { open, filed } = await pausedAccount();
  // Both load before either files, so the second does not know of the first one's appeal and runs
  // into the conflict.
  const [first, second] = [await open(), await open()];
  await first.submit();
  await second.submit();
  expect([second.appeal?.id, second.error]).toEqual([filed[0]!.id, expect.objectContaining({ status: 409 })]);
  expect((await open()).appeal?.id).toBe(filed[0]!.id);
  // Changed behind the state's back, so that its withdrawal comes with outdated knowledge.
  filed[0]!.status = 'rejected';
  await first.withdraw(first.appeal!);
  expect([first.appeal?.status, (await open()).appeal]).toEqual(['rejected', undefined]);
});

test('an appeal filed between two pages shows none twice, and a failed reload keeps what shows', async () => {
  const { service, open, filed } = await pausedAccount();
  await (await open()).submit();
  // Makes 25 appeals with the one just filed, enough for more than one page.
  filed.push(...Array.from({ length: 24 }, (_, id) => ({ ...filed[0]!, id: `old-${id}` })));
  const state = await open({});
  // Shifts the rest down by one, so the next page starts with an appeal that is already listed.
  // The total stays 25, since the new one belongs to the first page, which is not read again.
  filed.unshift({ ...filed[0]!, id: 'new' });
  while (state.list.hasMore) await state.list.loadNext();
  service.disturb(`${path}/status`, lost);
  await state.load();
  expect([state.list.items.length, state.status?.paused, state.error]).toEqual([25, true, expect.any(Error)]);
});

test('another account sees nothing of the earlier one’s, and the page loads no more', async () => {
  const { session, open } = await pausedAccount();
  const state = await open();
  await state.submit();
  await session.becomeNewGuest();
  await state.load();
  expect([state.accountChanged, state.status, state.appeal, state.fields.content]).toEqual([
    true,
    undefined,
    undefined,
    '',
  ]);
});

test('a start without a network starts again', async () => {
  const { session, service, client } = new ServiceConnection();
  const state = new AppealsState(new HttpTranslationPolicyRepository(session, client), session);
  // The load fails while restoring the session, before a scope is kept, so the second load has to
  // begin from there.
  service.disturb('/api/app/v1/auth/guest', lost);
  await state.load();
  expect(state.error).toBeDefined();
  await state.load();
  expect([state.error, state.status?.paused]).toEqual([undefined, false]);
});

test('the end of a pause is told by the service’s clock; that of a long one when the app comes back', () => {
  vi.useFakeTimers();
  const onEnd = vi.fn();
  const timer = new PauseEndTimer(onEnd);
  const arm = (length: number) =>
    timer.arm({
      paused: true,
      restriction: { id: '', reason: '', resumeAt: new Date(length) },
      serverTime: new Date(0),
    });
  // Lets time pass, then brings the app back from the background, and returns the count of calls
  // since the test began.
  const endsAfter = (time: number) => {
    vi.advanceTimersByTime(time);
    appLifecycle.value = 'hidden';
    appLifecycle.value = 'resumed';
    return onEnd.mock.calls.length;
  };
  arm(90_000);
  // The end is reported at 91,000 ms, one second after the pause is over, and coming back earlier
  // does not bring it forward.
  expect(endsAfter(90_999)).toBe(0);
  vi.advanceTimersByTime(1);
  expect(onEnd).toHaveBeenCalledOnce();
  arm(0);
  // A pause that ends at the very server time sets off nothing, so the count stays at 1.
  expect(endsAfter(day)).toBe(1);
  // Thirty days exceed the longest delay of setTimeout, about 24.8 days. Nothing happens on day
  // 29, the return on day 31 reports the end, and a day later it is not reported again.
  arm(30 * day);
  expect([endsAfter(29 * day), endsAfter(2 * day), endsAfter(day)]).toEqual([1, 2, 2]);
  timer.dispose();
});

test.each([
  [` ${'😀'.repeat(9)} `, false],
  ['a'.repeat(10), true],
  ['😀'.repeat(2000), true],
])('content %# counts characters, without the blanks around them', (text, isValid) => {
  expect(contentValidation(english, text) === undefined).toBe(isValid);
});

test.each([
  ['email', ' ', true],
  ['email', 'a@b.c', true],
  ['email', 'a@b', false],
  ['phone', '+86 (10) 1-2', true],
  ['phone', '1234', false],
  ['other', 'a b', true],
] as const)('as %s, "%s" is valid: %s', (type, text, isValid) => {
  expect(contactValidation(english, type, text) === undefined).toBe(isValid);
});
