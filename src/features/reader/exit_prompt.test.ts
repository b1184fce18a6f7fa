/*
 * Changes one field at a time in an input that just earns the question. An empty rating counts as
 * none, and NaN fails the comparison with the threshold.
 */
import { expect, test } from 'vitest';
import { decideReaderExitPrompt } from './exit_prompt.ts';

test.each([
  [{}, 'rate'],
  [{ rating: '' }, 'rate'],
  [{ rating: 'poor' }, 'none'],
  [{ fraction: 0.29 }, 'none'],
  [{ fraction: NaN }, 'none'],
  [{ imported: true }, 'none'],
  [{ ratingPrompted: true }, 'none'],
])('leaving a catalogue book at 30 %% with %o: %s', (differences, prompt) => {
  const input = { imported: false, fraction: 0.3, rating: undefined, ratingPrompted: false, ...differences };
  expect(decideReaderExitPrompt(input)).toBe(prompt);
});
