import { expect, test, vi } from 'vitest';
import { lost, unanswered } from '../../../service/trouble.ts';
import { VocabDraft } from '../../data/vocab/vocab_draft.ts';
import { DeletionState } from './deletion_state.ts';
import { AccountApp, refused } from './testing/account_in_tests.ts';

async function deletionPage() {
  const app = await AccountApp.signedIn();
  await app.vocabRepository.add(new VocabDraft({ surface: 'lantern' }));
  const onSignedOut = vi.fn();
  const { state } = app.open((context) => new DeletionState(context, onSignedOut));
  state.acknowledge(true);
  const submit = (then: () => Promise<void> = () => app.verifyByPassword()) =>
    Promise.all([state.submit(), app.answer('deletion-confirm', true).then(then)]);
  const words = async () => (await app.vocabRepository.stats()).total;
  return { app, account: app.account, state, onSignedOut, submit, words };
}

test('the totals count the words on the device; they go with the account, also when the reply is lost', async () => {
  const { app, account, state, onSignedOut, submit, words } = await deletionPage();
  await state.loadAssets();
  expect(state.preview.value).toEqual({ vocabCount: 1, bookCount: 0 });
  app.device.disturb('/me/deletion', unanswered);
  await submit();
  expect([account.deleted, app.session.status, await words()]).toEqual([true, 'guest', 0]);
  expect([app.home.toast, app.home.navigator.canPop]).toEqual(['Account deleted', false]);
  expect(onSignedOut).toHaveBeenCalledOnce();
});

test('a deletion after which the connection broke altogether ends as one at the next try', async () => {
  const { app, state, submit, words } = await deletionPage();
  app.device.disturb('/me/deletion', unanswered);
  app.device.disturb('/me', lost);
  await submit();
  expect([state.error, await words()]).toEqual(['Network unavailable. Try again later.', 1]);
  await submit(async () => {});
  expect([state.error, await words()]).toEqual([undefined, 0]);
  expect([app.home.toast, app.home.navigator.canPop]).toEqual(['Account deleted', false]);
});

test.each(['before', 'after'])('signed out elsewhere %s the totals came: nothing is deleted', async (when) => {
  const { app, account, state, submit } = await deletionPage();
  if (when === 'after') await state.loadAssets();
  app.device.service.accounts.revoke(app.session.scope.userId!);
  if (when === 'before') await state.loadAssets();
  await submit(async () => {});
  expect([state.error, state.busy]).toEqual(['The account changed. Try again.', false]);
  expect([account.deleted, app.device.requestsTo('/deletion'), app.home.toast]).toEqual([false, 0, '']);
});

test('after backing out and after a failure the account is there, and the page can try again', async () => {
  const { app, account, state, submit, words } = await deletionPage();
  await Promise.all([state.submit(), app.answer('deletion-confirm')]);
  await submit(() => app.answer('/identity-auth'));
  expect([state.error, app.device.requestsTo('/deletion')]).toEqual([undefined, 0]);
  for (const [trouble, text] of [
    [lost, 'Network unavailable. Try again later.'],
    [refused(403, 10408), 'refused 10408'],
  ] as const) {
    app.device.disturb('/me/deletion', trouble);
    await submit();
    expect([state.error, account.deleted, await words()]).toEqual([text, false, 1]);
  }
  await submit();
  expect(account.deleted).toBe(true);
});
