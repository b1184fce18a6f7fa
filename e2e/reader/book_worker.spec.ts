import { expect, test } from '@playwright/test';
import { testBook } from '../../src/engine/book/testing/test_book.ts';

test('a book is read on its own thread, from bytes that are handed over', async ({ page }) => {
  const book = testBook(['<p>One</p>', '<p>Two</p>']);
  await page.goto('/e2e/pages/books.html');
  await page.waitForFunction(() => 'BookWorker' in window);
  const seen = await page.evaluate(
    async (content) => {
      const bytes = new Uint8Array(content);
      window.BookWorker.prepare();
      const worker = await window.BookWorker.spawn(bytes);
      const { title } = await worker.ready;
      const { text } = await worker.section(1);
      const events = [];
      for await (const event of worker.search('two', 1)) events.push(event.kind);
      const broken = await window.BookWorker.spawn(new Uint8Array(50));
      const refused = await broken.ready.catch((error: { code: string }) => error.code);
      const pending = worker.section(0).catch((error: { code: string }) => error.code);
      worker.dispose();
      broken.dispose();
      return [bytes.length, title, text.leaves[0]!.text, events, refused, await pending];
    },
    [...book],
  );
  expect(seen).toEqual([0, 'Test', 'Two', ['progress', 'batch', 'progress', 'done'], 'invalid', 'disposed']);
});
