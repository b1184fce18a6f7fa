import { expect, test, vi } from 'vitest';
import { openLink } from './open_link.ts';

test.each([
  ['https://example.com/a?b=c', true],
  ['mailto:reader@example.com', true],
  ['javascript:alert(1)', false],
  ['data:text/html,<script>alert(1)</script>', false],
  ['chapter2.xhtml', false],
])('%s leads out of the app: %s', (address, opens) => {
  const opened = { opener: 'this window' as unknown };
  const open = vi.fn(() => opened);
  vi.stubGlobal('window', { open });
  expect(openLink(address)).toBe(opens);
  expect(open).toHaveBeenCalledTimes(opens ? 1 : 0);
  if (opens) expect(opened.opener).toBeNull();
  vi.unstubAllGlobals();
});
