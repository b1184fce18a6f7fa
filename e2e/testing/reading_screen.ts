import type { Locator, Page } from '@playwright/test';
import { expect, startApp } from './app.ts';

/** Chapters of numbered paragraphs, so that each page can be told from all others. */
export function novel(chapters: number): string {
  return Array.from({ length: chapters * 30 }, (_, i) => {
    const [chapter, paragraph] = [Math.floor(i / 30) + 1, (i % 30) + 1];
    return `${paragraph === 1 ? `Chapter ${chapter}\n` : ''}Paragraph ${chapter}.${paragraph} of a long story.`;
  }).join('\n');
}

export const tile = (page: Page, title: string): Locator =>
  page.locator('[data-testid^="shelf-tile-"]', { hasText: title });

/** A path, or a name with its content. */
export type ChosenFile = string | { readonly name: string; readonly content: string | Uint8Array };

/** Only picks the file; the shelf then asks about it, or says what is wrong with it. */
export async function chooseFile(page: Page, file: ChosenFile): Promise<void> {
  const chooser = page.waitForEvent('filechooser');
  await page.getByTestId('shelf-add').click();
  const chosen = typeof file === 'string' ? file : { name: file.name, mimeType: '', buffer: Buffer.from(file.content) };
  await (await chooser).setFiles(chosen);
}

/** From the shelf to the text of a new book. */
export async function importAndRead(page: Page, file: ChosenFile): Promise<void> {
  await chooseFile(page, file);
  await page.getByTestId('import-confirm').click();
  await expectText(page);
}

/** From the shelf to the book's text. */
export async function openFromShelf(page: Page, title: string): Promise<void> {
  await tile(page, title).click();
  await expectText(page);
}

async function expectText(page: Page): Promise<void> {
  // The first book of a run also brings the text library and its fonts.
  await expect(page.getByTestId('reader-text')).not.toBeEmpty({ timeout: 30_000 });
}

/** Starts the app for the first time, imports a text and opens it. */
export async function startReading(page: Page, text = novel(12), title = 'A Long Story'): Promise<void> {
  await startApp(page);
  await importAndRead(page, { name: `${title}.txt`, content: text });
}

export async function showBars(page: Page): Promise<void> {
  await page.getByTestId('chrome-edge-handle').click();
  await expect(page.getByTestId('chrome-bottom')).toBeInViewport({ ratio: 1 });
}

/** Turns page after page, until the bars come at the book's end. */
export async function readThrough(page: Page): Promise<void> {
  await expect(async () => {
    await page.keyboard.press('ArrowRight');
    await expect(page.getByTestId('chrome-top')).toBeInViewport({ ratio: 1, timeout: 400 });
  }).toPass({ intervals: [0] });
}

/** By the top bar's key. */
export async function leaveBook(page: Page): Promise<void> {
  await showBars(page);
  await page.getByTestId('chrome-back').click();
  await expect(page.getByTestId('reader')).toHaveCount(0);
}

/** Milliseconds from a tap on a word being known as single to the frame that shows its dictionary entry. */
export async function tapToCard(page: Page, spot: { readonly x: number; readonly y: number }): Promise<number> {
  await page.keyboard.press('Escape');
  const watch = await page.evaluateHandle(() => {
    const tapWindow = 380;
    let lifted = 0;
    addEventListener('pointerup', () => (lifted = performance.now()), { once: true });
    const shown = new Promise<number>((resolve) => {
      const look = () => {
        if (!document.querySelector('[data-testid=local-dict-translation]')) requestAnimationFrame(look);
        // After the frame that draws it.
        else setTimeout(() => resolve(performance.now() - lifted - tapWindow));
      };
      look();
    });
    return { shown };
  });
  await page.touchscreen.tap(spot.x, spot.y);
  return watch.evaluate(({ shown }) => shown);
}
