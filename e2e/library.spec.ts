import { randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Locator, Page } from '@playwright/test';
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import { epubWith } from '../src/data/import/testing/test_archives.ts';
import { expect, startApp, test, watchDatabase } from './testing.ts';
import { Finger } from './touch.ts';

/** A path, or a name with its content. */
type ChosenFile = string | { readonly name: string; readonly content: string | Uint8Array };

async function importFile(page: Page, file: ChosenFile): Promise<void> {
  const chooser = page.waitForEvent('filechooser');
  await page.getByTestId('shelf-add').click();
  const chosen = typeof file === 'string' ? file : { name: file.name, mimeType: '', buffer: Buffer.from(file.content) };
  await (await chooser).setFiles(chosen);
}

const tile = (page: Page, title: string): Locator => page.locator('[data-testid^="shelf-tile-"]', { hasText: title });

/** Chapters of numbered paragraphs, so that each page can be told from all others. */
const novel = Array.from({ length: 1200 }, (_, i) => {
  const [chapter, paragraph] = [Math.floor(i / 30) + 1, (i % 30) + 1];
  return `${paragraph === 1 ? `Chapter ${chapter}\n` : ''}Paragraph ${chapter}.${paragraph} of a long story.`;
}).join('\n');

test.describe('in English', () => {
  test.use({ locale: 'en-US' });

  test('a book comes in, opens where it was left after a reload, and goes; the service hears nothing of it', async ({
    page,
    serviceRequests,
  }) => {
    await watchDatabase(page);
    await startApp(page);
    await expect(tile(page, 'Vuna')).toBeVisible();
    // Browsers take the database away under a running app; nothing may be lost by it.
    await page.evaluate(() => window.closeDatabase());
    await importFile(page, { name: 'A Long Story.txt', content: novel });
    await tile(page, 'A Long Story').click();
    const text = page.getByTestId('reader-text');
    // The first book of a run also brings the text library and its fonts.
    await expect(text).toContainText('Paragraph 1.1 ', { timeout: 20_000 });
    await page.evaluate(() => window.closeDatabase());
    for (const next of ['1.15', '1.30', '2.1', '2.15']) {
      await page.touchscreen.tap(382, 800);
      await expect(text).toContainText(`Paragraph ${next} `);
    }
    const left = await text.textContent();

    await page.reload();
    await expect(tile(page, 'A Long Story')).toContainText(/\d+% read/);
    await tile(page, 'A Long Story').click();
    await expect(text).toHaveText(left!, { timeout: 20_000 });
    await page.getByTestId('chrome-edge-handle').tap();
    await page.getByTestId('chrome-back').tap();
    await expect(page.getByTestId('reader')).toHaveCount(0);

    const box = (await tile(page, 'A Long Story').boundingBox())!;
    await (await Finger.on(page)).hold({ x: box.x + 30, y: box.y + 30 }, 700);
    await page.getByTestId('shelf-delete-confirm').click();
    await expect(tile(page, 'A Long Story')).toHaveCount(0);
    await page.reload();
    await expect(tile(page, 'Vuna')).toBeVisible();
    await expect(tile(page, 'A Long Story')).toHaveCount(0);
    const files = await page.evaluate(async () => {
      const documents = await (await navigator.storage.getDirectory()).getDirectoryHandle('documents');
      const names: string[] = [];
      for await (const name of (await documents.getDirectoryHandle('books')).keys()) names.push(name);
      return names.sort();
    });
    expect(files).toEqual(['vuna-user-guide-cover.png', 'vuna-user-guide.epub']);
    expect(new Set(await serviceRequests())).toEqual(new Set(['POST /api/app/v1/auth/guest']));
  });

  test('a file that is no book says so', async ({ page }) => {
    await startApp(page);
    await importFile(page, { name: 'book.epub', content: 'no archive' });
    await expect(page.getByText('The file is damaged or uses an unsupported EPUB format.')).toBeVisible();
    await importFile(page, { name: 'book.pdf', content: '%PDF' });
    await expect(page.getByText('PDFs have a fixed layout')).toBeVisible();
    await expect(tile(page, 'book')).toHaveCount(0);
  });
});

test.describe('in Chinese', () => {
  test.use({ locale: 'zh-CN' });

  /** The longest time for which the page did not answer while the step ran, in milliseconds. */
  async function longestPause(page: Page, step: () => Promise<void>): Promise<number> {
    await page.evaluate(() => {
      const pauses = ((window as unknown as { pauses: number[] }).pauses = [0]);
      const observer = new PerformanceObserver((list) => {
        for (const { duration } of list.getEntries()) pauses.push(duration);
      });
      observer.observe({ type: 'longtask' });
    });
    await step();
    return page.evaluate(() => Math.max(...(window as unknown as { pauses: number[] }).pauses));
  }

  test('the page answers while a book of 64 MB and a text of 5 MB come in @timing', async ({ page }) => {
    test.slow();
    const folder = mkdtempSync(join(tmpdir(), 'vuna-'));
    const pictures = [1, 2, 3].map((i) => [`OEBPS/${i}.jpg`, new Uint8Array(randomBytes(21 << 20))] as const);
    const files = { ...unzipSync(epubWith()), ...Object.fromEntries(pictures) };
    files['OEBPS/book.opf'] = strToU8(strFromU8(files['OEBPS/book.opf']!).replace('Sense &amp; Sensibility', '大书'));
    const chapter = (i: number) => `第${i}章\n${'天地玄黄，宇宙洪荒。日月盈昃，辰宿列张。\n'.repeat(120)}`;
    writeFileSync(join(folder, 'large.epub'), zipSync(files, { level: 0 }));
    writeFileSync(join(folder, '长篇.txt'), Array.from({ length: 680 }, (_, i) => chapter(i + 1)).join(''));

    await startApp(page);
    await expect(tile(page, 'Vuna')).toBeVisible();
    for (const [file, title] of [
      ['large.epub', '大书'],
      ['长篇.txt', '长篇'],
    ] as const) {
      // A busy machine may hold up one import, not three.
      const pauses: number[] = [];
      while (pauses.length < 3 && !(Math.min(...pauses) < 50)) {
        const count = pauses.length + 1;
        const step = async () => {
          await importFile(page, join(folder, file));
          await expect(tile(page, title)).toHaveCount(count, { timeout: 60_000 });
        };
        pauses.push(await longestPause(page, step));
      }
      expect(Math.min(...pauses)).toBeLessThan(50);
    }
    rmSync(folder, { recursive: true });
  });
});
