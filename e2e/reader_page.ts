import type { Page } from '@playwright/test';
import { expect } from './testing.ts';

/** Shows a book in the reading view alone; the settings are those of the reading preferences. */
export async function openBook(page: Page, book: Uint8Array, settings: Readonly<Record<string, string>> = {}): Promise<void> {
  await page.route('**/book.epub', (route) => route.fulfill({ body: Buffer.from(book) }));
  await page.goto(`/e2e/pages/reader.html?${new URLSearchParams(settings)}`);
  await expect(page.locator('[data-testid=reader][data-ready=true]')).toBeVisible({ timeout: 30_000 });
}

/** The chapter on view, once nothing turns any more. */
export async function chapterAtRest(page: Page): Promise<number> {
  await page.waitForTimeout(50);
  await page.waitForFunction(() => !window.reader.engine.turnInProgress);
  return page.evaluate(() => window.reader.engine.sectionIndex);
}

/** What the view has asked of the screen around it since the last call. */
export function takeLog(page: Page): Promise<string[]> {
  return page.evaluate(() => window.reader.log.splice(0));
}
