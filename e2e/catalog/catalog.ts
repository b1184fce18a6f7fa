import type { Page } from '@playwright/test';
import { expect, startApp, top } from '../testing/app.ts';

/** Starts the catalogue edition for the first time and skips its questions. */
export async function startCatalog(page: Page): Promise<void> {
  await startApp(page);
  await page.getByTestId('onboarding-skip').click();
  await expect(page.getByTestId('onboarding-skip')).toBeHidden();
}

/** Matches a call such as "discover/home", whatever its query. */
export const call = (name: string) => (url: URL) => url.pathname === `/api/app/v1/${name}`;

export const reply = (data: unknown) => ({ json: { code: 0, message: 'ok', data } });

export const tap = (page: Page, key: string) => top(page).getByTestId(key).click();
