import type { Page } from '@playwright/test';
import { expect } from './app.ts';

/** Shows a book in the reading view alone; the settings are those of the reading preferences. */
export async function openBook(
  page: Page,
  book: Uint8Array,
  settings: Readonly<Record<string, string>> = {},
): Promise<void> {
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

/** By how much two pictures of the same size differ where they differ most, of 255. */
export function greatestDifference(page: Page, first: Buffer, second: Buffer): Promise<number> {
  return page.evaluate(
    async (pictures) => {
      const [a, b] = await Promise.all(
        pictures.map(async (picture) => {
          const image = await createImageBitmap(new Blob([Uint8Array.from(atob(picture), (c) => c.charCodeAt(0))]));
          const context = new OffscreenCanvas(image.width, image.height).getContext('2d')!;
          context.drawImage(image, 0, 0);
          return context.getImageData(0, 0, image.width, image.height).data;
        }),
      );
      return a!.reduce((most, value, i) => Math.max(most, Math.abs(value - b![i]!)), 0);
    },
    [first.toString('base64'), second.toString('base64')],
  );
}
