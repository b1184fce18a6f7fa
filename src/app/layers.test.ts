import { beforeEach, expect, test, vi } from 'vitest';
import { confirmWithDialog } from '../ui/layers/vuna_dialog.tsx';
import { showVunaToast, VunaToast } from '../ui/layers/vuna_toast.tsx';
import { FakeViewContext } from './testing/fake_view_context.ts';

beforeEach(() => {
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

test('one toast shows at a time, for its own full time, and an owner takes away only its own', () => {
  const context = new FakeViewContext();
  const mine = new VunaToast();
  mine.show(context, 'mine');
  vi.advanceTimersByTime(1000);
  showVunaToast(context, 'another');
  expect(context.toast).toBe('another');
  mine.dismiss();
  vi.advanceTimersByTime(1599);
  expect(context.toast).toBe('another');
  vi.advanceTimersByTime(1);
  expect(context.toast).toBe('');
  mine.show(context, 'mine');
  mine.dismiss();
  expect(context.toast).toBe('');
});

test('a question is answered yes only by its button', async () => {
  const context = new FakeViewContext();
  const ask = () => confirmWithDialog(context, { key: 'delete', title: 'Delete?', confirmLabel: 'Delete' });
  const dismissed = ask();
  expect([context.navigator.top.name, context.isTopRoute]).toEqual(['delete', false]);
  context.navigator.back();
  expect(await dismissed).toBe(false);
  const confirmed = ask();
  context.navigator.top.close(true);
  expect(await confirmed).toBe(true);
});
