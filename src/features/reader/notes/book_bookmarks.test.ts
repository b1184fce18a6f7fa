import { afterEach, expect, test, vi } from 'vitest';
import { lost } from '../../../../service/trouble.ts';
import type { AppEdition } from '../../../app/edition.ts';
import { whileTimePasses } from '../../../engine/reader/testing/reader_in_tests.ts';
import { setUpSkia } from '../../../skia/testing/skia_in_tests.ts';
import { ReadingApp, until } from '../testing/screen_in_tests.ts';

setUpSkia();

let app: ReadingApp;
afterEach(() => app.closeScreens());

async function open(edition: AppEdition = 'reader') {
  app = await ReadingApp.start(edition);
  return app.open({ book: edition === 'reader' ? app.book : app.catalogBook });
}

test('a pull marks the page once, the mark stays with its page, and the next pull there removes it', async () => {
  const { bookmarks, engine } = await open();
  const lookUp = vi.spyOn(engine, 'describeBookmark');
  await whileTimePasses(engine.goToSection(1));
  await whileTimePasses(Promise.all([bookmarks.togglePage(), bookmarks.togglePage()]));
  expect([app.context.toast, bookmarks.visible?.label]).toEqual(['Bookmark added', 'Chapter 2 · 50% · Chapter 2']);
  await whileTimePasses(bookmarks.add());
  expect([app.context.toast, bookmarks.all.length]).toEqual(['Already added', 1]);

  await whileTimePasses(engine.next());
  expect(bookmarks.visible).toBeUndefined();
  await whileTimePasses(engine.prev());
  await whileTimePasses(bookmarks.togglePage());
  expect([app.context.toast, bookmarks.all]).toEqual(['Bookmark removed', []]);
  expect(lookUp).not.toHaveBeenCalled();
});

test('without a connection the reader is told, and the list stays', async () => {
  const { bookmarks } = await open('catalog');
  await whileTimePasses(bookmarks.refresh());
  app.service.disturb('/api/app/v1/bookmarks', lost);
  await whileTimePasses(bookmarks.togglePage());
  expect(app.context.toast).toBe('Bookmark not saved. Connect to the internet and try again.');

  await whileTimePasses(bookmarks.togglePage());
  app.service.disturb('/api/app/v1/bookmarks/*', lost);
  await whileTimePasses(bookmarks.togglePage());
  expect(app.context.toast).toMatch(/remove the bookmark. Try again/);
  app.service.disturb('/api/app/v1/bookmarks', lost);
  await whileTimePasses(bookmarks.refresh());
  expect(bookmarks.visible).toBeDefined();
});

test('the row in the contents takes back only what it added, on this page and in this opening', async () => {
  const { bookmarks, contentsBookmarks: row, bars, engine } = await open();
  bars.openPanel('toc');
  await whileTimePasses(row.toggle());
  expect([row.canToggle, row.addedId]).toEqual([true, bookmarks.all[0]!.id]);
  await whileTimePasses(row.toggle());
  expect(bookmarks.all).toEqual([]);

  await whileTimePasses(row.toggle());
  await whileTimePasses(engine.next());
  const adding = row.toggle();
  bars.closePanel();
  bars.openPanel('toc');
  await whileTimePasses(adding);
  expect([bookmarks.all.length, row.canToggle, row.addedId]).toEqual([2, false, undefined]);
});

test('rows get their pages once they are counted, also when that cuts a lookup short, and keep them', async () => {
  const { bookmarks, contentsBookmarks, bars, engine, scope } = await open();
  await whileTimePasses(engine.goToSection(1));
  await whileTimePasses(bookmarks.add());
  const layOut = async (fontSize: number) => {
    const before = engine.layoutSignature;
    scope.readerSettings.change({ fontSize });
    await until(() => engine.layoutSignature !== before && engine.bookPageTotal !== undefined);
  };
  await layOut(15);
  const lookUp = vi.spyOn(engine, 'describeBookmark');
  let interrupt!: () => void;
  lookUp.mockReturnValueOnce(new Promise((resolve) => (interrupt = () => resolve(undefined))));
  bars.openPanel('toc');
  await until(() => lookUp.mock.calls.length > 0);
  await layOut(14);
  interrupt();
  await until(() => contentsBookmarks.rows.length > 0);
  expect(contentsBookmarks.rows).toMatchObject([{ page: engine.currentBookPage, tocId: engine.lastLocation!.tocId }]);

  lookUp.mockClear();
  bars.closePanel();
  bars.openPanel('toc');
  await whileTimePasses(bookmarks.refresh());
  expect(lookUp).not.toHaveBeenCalled();
});
