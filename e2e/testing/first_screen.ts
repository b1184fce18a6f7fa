import { gzipSync } from 'node:zlib';
import type { Page } from '@playwright/test';
import { sum } from '../../src/common/sum.ts';

/** What a page that has just started has loaded: its JavaScript in gzipped bytes, and its WebAssembly modules. */
export async function firstScreenScript(page: Page): Promise<{ size: number; modules: string[] }> {
  await page.waitForLoadState('networkidle');
  const loaded = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name));
  // The thread that reads books starts once the screen is there.
  const scripts = [...new Set(loaded)].filter((name) => name.endsWith('.js') && !name.includes('.worker-'));
  const sizes = await Promise.all(
    scripts.map(async (name) => gzipSync(await (await page.request.get(name)).body()).length),
  );
  return { size: sum(sizes), modules: loaded.filter((name) => name.endsWith('.wasm')) };
}
