import { test as base, expect, type Locator, type Page } from '@playwright/test';
import type { LoggedRequest } from '../../service/local_service.ts';

interface Vuna {
  /** What this test has asked of the local service so far, as "GET /legal/terms". */
  readonly serviceRequests: () => Promise<string[]>;
}

/** Every app test starts from here: a browser that can draw Chinese, and a service that knows whose requests are whose. */
export const test = base.extend<Vuna>({
  context: async ({ context }, provide, { testId }) => {
    await context.setExtraHTTPHeaders({ 'x-vuna-client': testId });
    await context.addInitScript(() => {
      for (const family of ['Noto Sans SC', 'Noto Serif SC']) {
        const file = family.toLowerCase().replaceAll(' ', '_');
        const font = new FontFace(family, `url(/${file}_400.woff2)`);
        document.fonts?.add(font);
        font.load().catch(() => {});
      }
    });
    await provide(context);
  },
  serviceRequests: async ({ request }, provide, { testId }) => {
    await provide(async () => {
      const log = (await (await request.get('/service-log')).json()) as LoggedRequest[];
      return log.filter(({ client }) => client === testId).map(({ method, path }) => `${method} ${path}`);
    });
  },
});

/** Starts the app for the first time and accepts the agreements. */
export async function startApp(page: Page): Promise<void> {
  await page.goto('/');
  await page.getByTestId('privacy-accept').click();
  await expect(page.getByTestId('home-shell')).toBeVisible();
}

/** From any tab to one row of the settings, or just to their page. */
export async function openSettings(page: Page, row?: string): Promise<void> {
  await page.getByTestId('tab-me').click();
  await page.getByTestId('me-settings').click();
  if (row) await page.getByTestId(`settings-${row}`).click();
}

/** The page or sheet that lies over all others. Those below stay in the document, with the same test ids. */
export const top = (page: Page): Locator => page.locator('[data-route]:not([inert])');

/** Taps, and gives the address of the window that opens. */
export async function siteOpenedBy(page: Page, button: Locator): Promise<string> {
  await page.context().route(/^https:/, (route) => route.fulfill({ body: 'A book site' }));
  const [site] = await Promise.all([page.waitForEvent('popup'), button.click()]);
  await site.waitForURL(/^https:/);
  const address = site.url();
  await site.close();
  return address;
}

declare global {
  interface Window {
    closeDatabase(): void;
  }
}

/** Gives the pages that follow `closeDatabase`, which takes their connections away as a browser may. */
export async function watchDatabase(page: Page): Promise<void> {
  await page.addInitScript(() => {
    const open = indexedDB.open.bind(indexedDB);
    const requests: IDBOpenDBRequest[] = [];
    indexedDB.open = (name, version) => requests[requests.push(open(name, version)) - 1]!;
    window.closeDatabase = () => {
      for (const request of requests) if (request.readyState === 'done') request.result.close();
    };
  });
}

/** Everything that the browser keeps for the app and hands out to a script. */
export function storedTexts(page: Page): Promise<string> {
  return page.evaluate(async () => {
    const texts = [JSON.stringify(localStorage), document.cookie];
    for (const { name } of await indexedDB.databases()) {
      const database = await new Promise<IDBDatabase>((resolve) => {
        const opening = indexedDB.open(name!);
        opening.onsuccess = () => resolve(opening.result);
      });
      for (const store of database.objectStoreNames) {
        const reading = database.transaction(store).objectStore(store).getAll();
        await new Promise((resolve) => (reading.onsuccess = resolve));
        for (const value of reading.result) {
          const data = value?.data instanceof ArrayBuffer ? new TextDecoder().decode(value.data) : '';
          texts.push(JSON.stringify(value), data);
        }
      }
      database.close();
    }
    return texts.join('\n');
  });
}

export { expect };
