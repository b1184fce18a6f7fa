import { readFileSync } from 'node:fs';
import type { CDPSession, Page } from '@playwright/test';

/** Playwright has a page keep what it fetches, up to 100 MB in the page's own memory. */
export async function forgetTraffic(page: Page): Promise<void> {
  interface Network {
    readonly _sessions: ReadonlyMap<{ send(method: string, params: object): Promise<void> }, unknown>;
  }
  interface Internals {
    readonly _connection: { toImpl(page: Page): { readonly delegate: { readonly _networkManager: Network } } };
  }
  const { _networkManager } = (page as unknown as Internals)._connection.toImpl(page).delegate;
  for (const session of _networkManager._sessions.keys()) {
    await session.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 });
  }
}

/** What the process of a browser's page holds of its own, in megabytes. Linux alone tells that. */
export class OwnMemory {
  peak = 0;
  private readonly _timer = setInterval(() => (this.peak = Math.max(this.peak, this._now)), 100);

  private constructor(
    private readonly _page: CDPSession,
    private readonly _process: number,
  ) {}

  static async watch(page: Page): Promise<OwnMemory> {
    const browser = await page.context().browser()!.newBrowserCDPSession();
    const { processInfo } = await browser.send('SystemInfo.getProcessInfo');
    const processes = processInfo
      .filter(({ type }) => type === 'renderer')
      .map(({ id }) => ({ id, had: ownMemory(id) }));
    // Nothing else tells which of them is the page's.
    const ballast = await page.evaluateHandle(() => new Uint8Array(200 * 2 ** 20).fill(1));
    const grown = processes.find(({ id, had }) => ownMemory(id) > had + 150)!;
    await ballast.dispose();
    const memory = new OwnMemory(await page.context().newCDPSession(page), grown.id);
    await memory.atRest();
    memory.peak = 0;
    page.once('close', () => clearInterval(memory._timer));
    return memory;
  }

  /** After garbage collection. */
  async atRest(): Promise<number> {
    // What a book leaves is cleared away for a while after it.
    await new Promise((resolve) => setTimeout(resolve, 4000));
    await this._page.send('HeapProfiler.collectGarbage');
    await new Promise((resolve) => setTimeout(resolve, 1000));
    return this._now;
  }

  private get _now(): number {
    return ownMemory(this._process);
  }
}

function ownMemory(process: number): number {
  const status = readFileSync(`/proc/${process}/status`, 'utf8');
  return Number(/^RssAnon:\s*(\d+)/m.exec(status)![1]) / 1024;
}
