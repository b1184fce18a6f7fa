import { expect, test } from 'vitest';
import type { ViewContext } from '../view_context.ts';
import { openLegalUrl, privacyUrl, termsUrl } from './legal_pages.tsx';

// Each row: its name, the address, what is unusual about the context, and the expected answer.
test.each([
  ['the terms', termsUrl.href, {}, true],
  ['the privacy policy with a query', `${privacyUrl.href}?embed=1`, {}, true],
  ['the same path elsewhere', 'https://example.com/legal/terms', {}, false],
  ['another page of the site', new URL('/legal/terms/old', termsUrl).href, {}, false],
  ['a screen that has gone', termsUrl.href, { mounted: false }, false],
  ['a page that can not be opened', termsUrl.href, { fails: true }, false],
])('%s', async (_, address, { mounted = true, fails = false }: { mounted?: boolean; fails?: boolean }, shown) => {
  const pushed: string[] = [];
  const push = async (name: string) => {
    if (fails) throw new Error('no page');
    pushed.push(name);
  };
  const context = { mounted, navigator: { push } } as unknown as ViewContext;
  expect(await openLegalUrl(context, new URL(address))).toBe(shown);
  // The pushed name is the path alone: `?embed=1` is gone from the privacy policy's.
  expect(pushed).toEqual(shown ? [new URL(address).pathname] : []);
});
