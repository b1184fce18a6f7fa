/*
 * Follows books into the library and out again: import, reading, reopening, removal, refused files
 * and the cost of large imports. The first test goes through one book's whole life and ends with
 * what is left in the browser's file storage and what the service was asked. The timing test makes
 * its own large files and measures how long the page is blocked while each comes in.
 */
import { randomBytes } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import type { Page } from '@playwright/test';
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import { epubWith } from '../src/data/import/testing/test_archives.ts';
import { expect, startApp, test, watchDatabase } from './testing/app.ts';
import { chooseFile, importAndRead, leaveBook, novel, tile } from './testing/reading_screen.ts';
import { Finger } from './testing/touch.ts';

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
    await importAndRead(page, { name: 'A Long Story.txt', content: novel(40) });
    const text = page.getByTestId('reader-text');
    await expect(text).toContainText('Paragraph 1.1 ');
    await page.evaluate(() => window.closeDatabase());
    // Four taps lead from paragraph 1.1 to 2.15. Each page is awaited before the next tap, so none
    // falls into a turn that is still running.
    for (const next of ['1.15', '1.30', '2.1', '2.15']) {
      await page.touchscreen.tap(382, 800);
      await expect(text).toContainText(`Paragraph ${next} `);
    }
    const left = await text.textContent();

    await page.reload();
    await expect(tile(page, 'A Long Story')).toContainText(/\d+% read/);
    await tile(page, 'A Long Story').click();
    await expect(text).toHaveText(left!, { timeout: 20_000 });
    await leaveBook(page);

    const box = (await tile(page, 'A Long Story').boundingBox())!;
    await (await Finger.on(page)).hold({ x: box.x + 30, y: box.y + 30 }, 700);
    await page.getByTestId('shelf-action-remove').click();
    await page.getByTestId('shelf-delete-confirm').click();
    await expect(tile(page, 'A Long Story')).toHaveCount(0);
    await page.reload();
    await expect(tile(page, 'Vuna')).toBeVisible();
    await expect(tile(page, 'A Long Story')).toHaveCount(0);
    // Looks into the origin's private file system, since a tile that is gone doesn't prove that
    // the book's files are. Only those of the guide may remain. The names are sorted because the
    // order of the keys isn't something to rely on.
    const files = await page.evaluate(async () => {
      const documents = await (await navigator.storage.getDirectory()).getDirectoryHandle('documents');
      const names: string[] = [];
      for await (const name of (await documents.getDirectoryHandle('books')).keys()) names.push(name);
      return names.sort();
    });
    expect(files).toEqual(['vuna-user-guide-cover.png', 'vuna-user-guide.epub']);
    // As a set, because the reloads may repeat a request; what counts is that no other kind of
    // request was made.
    expect(new Set(await serviceRequests())).toEqual(
      new Set(['POST /api/app/v1/auth/guest', 'GET /api/app/v1/app/release']),
    );
  });

  test('a file that is no book says so', async ({ page }) => {
    await startApp(page);
    await chooseFile(page, { name: 'book.epub', content: 'no archive' });
    await expect(page.getByText('The file is damaged or uses an unsupported EPUB format.')).toBeVisible();
    await chooseFile(page, { name: 'book.pdf', content: '%PDF' });
    await expect(page.getByText('PDFs have a fixed layout')).toBeVisible();
    await expect(tile(page, 'book')).toHaveCount(0);
  });
});

test.describe('in Chinese', () => {
  test.use({ locale: 'zh-CN' });

  /** The longest time for which the page did not answer while the step ran, in milliseconds. */
  async function longestPause(page: Page, step: () => Promise<void>): Promise<number> {
    await page.evaluate(() => {
      // The 0 is the answer for a step without any long task; `Math.max` of nothing would be
      // -Infinity.
      const pauses = ((window as unknown as { pauses: number[] }).pauses = [0]);
      const observer = new PerformanceObserver((list) => {
        for (const { duration } of list.getEntries()) pauses.push(duration);
      });
      // Browsers report only tasks longer than 50 ms. A result under 50 therefore means that none
      // was reported.
      observer.observe({ type: 'longtask' });
    });
    await step();
    return page.evaluate(() => Math.max(...(window as unknown as { pauses: number[] }).pauses));
  }

  test('the page answers while a book of 64 MB and a text of 5 MB come in @timing', async ({ page }, testInfo) => {
    test.slow();
    // Three pictures of 21 << 20 bytes make 63 MB. `level: 0` below stores them without
    // compressing, so the archive is just as large.
    const pictures = [1, 2, 3].map((i) => [`OEBPS/${i}.jpg`, new Uint8Array(randomBytes(21 << 20))] as const);
    const files = { ...unzipSync(epubWith()), ...Object.fromEntries(pictures) };
    // A title of its own lets the test find the tile of this book.
    files['OEBPS/book.opf'] = strToU8(strFromU8(files['OEBPS/book.opf']!).replace('Sense &amp; Sensibility', '大书'));
    // Each line takes 61 bytes in UTF-8: 20 characters of three bytes and a line break. 120 lines
    // in 680 chapters come to about 5 MB.
    const chapter = (i: number) => `第${i}章\n${'天地玄黄，宇宙洪荒。日月盈昃，辰宿列张。\n'.repeat(120)}`;
    writeFileSync(testInfo.outputPath('large.epub'), zipSync(files, { level: 0 }));
    writeFileSync(testInfo.outputPath('长篇.txt'), Array.from({ length: 680 }, (_, i) => chapter(i + 1)).join(''));

    await startApp(page);
    await expect(tile(page, 'Vuna')).toBeVisible();
    // Its first drawing is no pause of the import's.
    await page.getByTestId('tab-me').click();
    await page.getByTestId('tab-read').click();
    for (const [file, title] of [
      ['large.epub', '大书'],
      ['长篇.txt', '长篇'],
    ] as const) {
      // A busy machine may hold up one import, not three.
      const pauses: number[] = [];
      // `Math.min` of an empty list is Infinity, so the first import always runs. Pauses of 80 and
      // 0 end the loop after two; three slow ones end it too, and the check below then fails.
      while (pauses.length < 3 && !(Math.min(...pauses) < 50)) {
        const count = pauses.length + 1;
        const step = async () => {
          await chooseFile(page, testInfo.outputPath(file));
          // From the second time on the book is already there, so the import has to be confirmed
          // as a copy, and one more tile is expected.
          if (count > 1) await page.getByTestId('import-copy').click();
          await page.getByTestId('import-confirm').click();
          // On another tab the book doesn't open, which would be the reading screen's work and not the import's.
          await page.getByTestId('tab-me').click();
          await expect(tile(page, title)).toHaveCount(count, { timeout: 60_000 });
        };
        pauses.push(await longestPause(page, step));
        await page.getByTestId('tab-read').click();
      }
      expect(Math.min(...pauses)).toBeLessThan(50);
    }
  });
});
