import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SentenceNavState } from './sentence_nav_state.ts';

const lost = () => Promise.reject(new Error('no answer'));
const counting = async () => ({ index: 3, total: -1, items: [] });
const counted = async () => ({ index: 3, total: 9, items: [] });

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test.each([
  ['a whole answer is the last', [counted], 1, 0, false],
  ['a sentence that is not found hides the section', [lost], 8, 7 * 700, true],
  ['a count that never ends is given up', [counting], 31, 30 * 1200, false],
  ['both waits share one count', [lost, lost, counting], 31, 2 * 700 + 28 * 1200, false],
])('%s', async (_, answers, polls, duration, hidden) => {
  const start = Date.now();
  let asked = 0;
  const state = new SentenceNavState(() => (answers[asked++] ?? answers.at(-1)!)());
  await vi.runAllTimersAsync();
  expect([asked, Date.now() - start, state.hidden]).toEqual([polls, duration, hidden]);
});

test.each([0, 1])('a section that goes after %i answers asks no more', async (answers) => {
  const ask = vi.fn(counting);
  const state = new SentenceNavState(ask);
  if (answers > 0) await vi.advanceTimersByTimeAsync(0);
  state.dispose();
  await vi.runAllTimersAsync();
  expect(ask).toHaveBeenCalledOnce();
});
