import { expect, test } from 'vitest';
import { FakeViewContext } from '../../../app/testing/fake_view_context.ts';
import { ServiceConnection } from '../../../data/testing/service_connection.ts';
import { refusal, settle } from '../testing/card_in_tests.ts';
import { failureText, reportFailure } from './refusals.tsx';
import type { AiFailed } from './streamed_text.ts';

function failure(code: number | undefined, network = false): AiFailed {
  return { ...refusal(code, { network }), kind: 'failed' };
}

function dialogs({ navigator }: FakeViewContext): string[] {
  return navigator.routes.filter((route) => route.over && !route.closing).map((route) => route.name);
}

test.each([
  [failure(42901), 'Too many requests. Try again later.', ['rate-limit-dialog'], ''],
  [failure(42902), '', ['translation-paused-dialog'], ''],
  [failure(10433), 'Update Vuna to use online translation.', ['online-guard-dialog'], ''],
  [failure(50301), 'Online translation is temporarily unavailable. Try again later.', ['online-guard-dialog'], ''],
  [failure(undefined, true), 'Network unavailable. Try again later.', [], ''],
  [failure(50000), 'the line', [], 'the toast'],
])('failure %# has its own words and at most one dialog', (failed, text, opened, toast) => {
  const context = new FakeViewContext('english', new ServiceConnection());
  reportFailure(context, failed, 'the toast');
  reportFailure(context, failed, 'the toast');
  expect([failureText(context, failed, 'the line'), dialogs(context), context.toast]).toEqual([text, opened, toast]);
});

test('a refusal is explained again once its dialog was closed', async () => {
  const context = new FakeViewContext('chinese', new ServiceConnection());
  reportFailure(context, failure(42904), '');
  context.navigator.back();
  await settle();
  reportFailure(context, failure(42904), '');
  expect(dialogs(context)).toEqual(['online-guard-dialog']);
});
