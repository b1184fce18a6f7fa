import { expect, test, vi } from 'vitest';
import { logFailure } from './debug_log.ts';

test('a failure is logged without the text that could not be read', async () => {
  const log = vi.spyOn(console, 'debug').mockImplementation(() => {});
  await new Response('a secret').json().catch(logFailure('The session is unreadable'));
  expect(log.mock.calls).toEqual([['[Vuna] The session is unreadable: SyntaxError']]);
});
