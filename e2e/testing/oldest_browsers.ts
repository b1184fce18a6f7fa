/*
 * Makes a current browser lack what older ones lack, by deleting built-in members. The same
 * function serves pages as an init script and threads as text put before their code, because init
 * scripts do not reach workers. Call `likeOldestBrowsers` before the page is opened.
 */
import type { Page } from '@playwright/test';

/** Takes away what Safari 16.4, Chrome 112 or Firefox 121 lack. Runs in the page and in its threads. */
function takeNewMembersAway(): void {
  // The list stays inside the function, which travels as source text and would lose anything
  // outside it.
  const lacking: readonly (readonly [owner: object, ...names: PropertyKey[]])[] = [
    [URL, 'parse', 'canParse'],
    [URLSearchParams.prototype, 'size'],
    [FileSystemFileHandle.prototype, 'createWritable'],
    [Intl, 'Segmenter'],
    [Promise, 'withResolvers', 'try'],
    [Array, 'fromAsync'],
    [Object, 'groupBy'],
    [Map, 'groupBy'],
    [AbortSignal, 'any'],
    [ArrayBuffer.prototype, 'transfer', 'resizable'],
    [Set.prototype, 'union', 'intersection', 'difference', 'isSubsetOf', 'isSupersetOf', 'isDisjointFrom'],
    [Object.getPrototypeOf(Object.getPrototypeOf([].values())), 'map', 'filter', 'take', 'drop', 'some', 'toArray'],
    [ReadableStream.prototype, Symbol.asyncIterator, 'values'],
    [Response.prototype, 'bytes'],
    [Blob.prototype, 'bytes'],
  ];
  // `Reflect.deleteProperty` does not throw where a member is already missing.
  for (const [owner, ...names] of lacking) for (const name of names) Reflect.deleteProperty(owner, name);
}

export async function likeOldestBrowsers(page: Page): Promise<void> {
  await page.addInitScript(takeNewMembersAway);
  await page.route('**/*.worker-*.js', async (route) => {
    const response = await route.fetch();
    await route.fulfill({ response, body: `(${takeNewMembersAway})();${await response.text()}` });
  });
}
