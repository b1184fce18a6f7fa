import { execFileSync } from 'node:child_process';
import { resolve } from 'node:path';
import { type Browser, type CDPSession, chromium } from '@playwright/test';
import { build, type InlineConfig, preview } from 'vite';
import { sum } from '../../src/common/sum.ts';
import { chromiumArgs, ensureChromium } from '../chromium.mjs';
import { reportLoad } from './figures.ts';

const testPages: InlineConfig = { configFile: 'e2e/pages.config.ts' };

/** Serves pages, unless told otherwise those that only tests open, for a measurement in a browser of its own. */
export async function measureInBrowser(
  port: number,
  measure: (browser: Browser, origin: string) => Promise<void>,
  pages = testPages,
  serving: InlineConfig = {},
): Promise<void> {
  // Whole, as the pages may have a root of their own.
  const outDir = resolve(`node_modules/.cache/vuna/bench-${port}`);
  await build({ ...pages, logLevel: 'error', build: { ...pages.build, outDir, emptyOutDir: true } });
  const server = await preview({
    configFile: false,
    ...serving,
    logLevel: 'error',
    build: { outDir },
    preview: { host: 'localhost', port, strictPort: true },
  });
  const browser = await chromium.launch({ executablePath: ensureChromium(), args: chromiumArgs });
  try {
    await measure(browser, `http://localhost:${port}`);
  } finally {
    await browser.close();
    await server.close();
  }
  reportLoad();
}

/** Megabytes of the processes that hold pages and their pictures. */
export async function pageMemory(browser: Browser): Promise<number> {
  const { processInfo } = await (await browser.newBrowserCDPSession()).send('SystemInfo.getProcessInfo');
  const ids = processInfo.filter(({ type }) => type === 'renderer' || type === 'GPU').map(({ id }) => id);
  const sizes = execFileSync('ps', ['-o', 'rss=', '-p', ids.join()], { encoding: 'utf8' });
  return Math.round(sum(sizes.trim().split(/\s+/).map(Number)) / 1024);
}

/** One of the browser's figures of a page, once "Performance.enable" was sent. Times are in seconds. */
export async function pageMetric(cdp: CDPSession, name: string): Promise<number> {
  return (await cdp.send('Performance.getMetrics')).metrics.find((each) => each.name === name)!.value;
}
