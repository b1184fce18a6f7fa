import { resolve } from 'node:path';
import { test as base, expect } from '@playwright/test';
import { driver } from '../webkit.config.ts';
import { WebKitWindow } from './webkit_window.ts';

const likeSafari18 = ['StorageAPI', 'FileSystem', 'AccessHandle'];
const likeSafari26 = [...likeSafari18, 'FileSystemWritableStream'];

interface Device {
  /** Starts the app in a new browser, which finds what the one before it has stored. */
  readonly start: (features: readonly string[]) => Promise<WebKitWindow>;
}

const test = base.extend<Device>({
  start: async ({ baseURL }, provide, info) => {
    let window: WebKitWindow | undefined;
    await provide(async (features) => {
      await window?.close();
      window = await WebKitWindow.open(driver, info.outputPath('device'), features);
      await window.goto(baseURL!);
      return window;
    });
    await window?.close();
  },
});

for (const [name, first, ...later] of [
  ['like Safari 18, and then like Safari 26,', likeSafari18, likeSafari18, likeSafari26],
  ['like Safari 26', likeSafari26, likeSafari26],
] as const) {
  test(`WebKit that stores ${name} keeps a book, its place, a word and a note`, async ({ start, baseURL }) => {
    let window = await start(first);
    const text = () => window.textOf('reader-text');
    await window.tap('privacy-accept');
    await window.chooseFile('shelf-add', resolve('service/content/catalog/tales/the_nightingale.txt'));
    await window.tap('import-confirm');
    await expect.poll(text).toContain('title: The Nightingale');
    await window.press({ x: 340, y: 600 }, { to: { x: 60, y: 560 } });
    await expect.poll(text).not.toContain('title:');

    await window.press({ x: 150, y: 200 });
    await expect.poll(() => window.textOf('local-dict-translation')).toMatch(/\p{Script=Han}/u);
    const word = (await window.textOf('word-card-word'))!;
    await window.press({ x: 150, y: 700 });
    await expect.poll(() => window.textOf('reader-translation-card')).toBeNull();

    await window.press({ x: 150, y: 700 }, { rest: 700 });
    await window.tap('selection-note');
    await window.enter('[data-testid=reader-note-body]', 'A thought');
    await window.tap('reader-note-save');
    await expect.poll(() => window.textOf('reader-note-sheet')).toBeNull();
    const page = await text();
    expect(page).not.toContain('title:');

    // WebKit has kept the app as it was, but not its hold on the data.
    await window.goto(`${baseURL}/legal/terms`);
    await window.back();
    await window.tap('shelf-tile-imp_');
    await expect.poll(text).toBe(page);

    for (const features of later) {
      window = await start(features);
      await window.tap('tab-me');
      await window.tap('me-translation-stats');
      await expect.poll(() => window.textOf('vocab-entry-')).toContain(word);
      await window.tap('tab-me');
      await window.tap('me-time');
      await window.tap('learning-chart-card');
      await window.tap('tab-read');
      await window.tap('shelf-tile-imp_');
      await expect.poll(text).toBe(page);
      await window.tap('chrome-edge-handle');
      await window.tap('chrome-notes');
      await window.tap('capsule-Notes');
      await expect.poll(() => window.textOf('notes-personal-')).toContain('A thought');
    }
  });
}
