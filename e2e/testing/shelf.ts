import type { Page } from '@playwright/test';
import { expect } from './app.ts';
import { tile } from './reading_screen.ts';

/**
 * Puts books named "Book 1", "Book 2", … on the shelf of a started app, the first one newest, and starts it anew.
 * They all have the user guide's text; covers come in several shapes.
 */
export async function fillShelf(page: Page, count: number, { covers = false } = {}): Promise<void> {
  await expect(tile(page, 'Vuna')).toBeVisible();
  await page.evaluate(
    async ([count, covers]) => {
      const documents = await (await navigator.storage.getDirectory()).getDirectoryHandle('documents');
      const folder = await documents.getDirectoryHandle('books');
      const drawCover = async (name: string, n: number) => {
        const canvas = new OffscreenCanvas(600, 840 + (n % 3) * 30);
        const pen = canvas.getContext('2d')!;
        pen.fillStyle = `hsl(${n * 47} 45% 55%)`;
        pen.fillRect(0, 0, canvas.width, canvas.height);
        pen.fillStyle = '#fff';
        pen.font = '200px serif';
        pen.fillText(String(n), 60, 300);
        const file = await (await folder.getFileHandle(name, { create: true })).createWritable();
        await file.write(await canvas.convertToBlob({ type: 'image/jpeg' }));
        await file.close();
        return `local:books/${name}`;
      };
      const books = [];
      for (let n = 1; n <= count; n++) {
        books.push({
          id: `imp_${n}`,
          title: `Book ${n}`,
          author: 'A. Writer',
          lang: 'en',
          relPath: 'books/vuna-user-guide.epub',
          coverUrl: covers ? await drawCover(`${n}.jpg`, n) : '',
          addedAt: new Date(Date.now() - n * 60_000).toISOString(),
        });
      }
      const opening = indexedDB.open('vuna');
      await new Promise((resolve) => (opening.onsuccess = resolve));
      const change = opening.result.transaction('preferences', 'readwrite');
      change.objectStore('preferences').put(JSON.stringify(books), 'vuna.local_shelf.v2');
      await new Promise((resolve) => (change.oncomplete = resolve));
    },
    [count, covers] as const,
  );
  await page.reload();
  await expect(page.getByTestId('shelf-tile-imp_1')).toBeVisible();
}
