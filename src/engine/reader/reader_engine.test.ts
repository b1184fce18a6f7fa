import { unzipSync, zipSync } from 'fflate';
import { afterEach, expect, test, vi } from 'vitest';
import { corpus, corpusBook } from '../../../tools/corpus.ts';
import { FakeDevice } from '../../platform/testing/fake_device.ts';
import { setUpSkia } from '../../skia/testing/skia_in_tests.ts';
import { testBook } from '../book/testing/test_book.ts';
import { PagePainter } from '../paint/page_painter.ts';
import { ReaderSettings } from '../settings/reader_settings.ts';
import { WholeBookPagesCache } from './caches/whole_book_pages_cache.ts';
import { isSamePlace } from './context/location.ts';
import { tablet, TestReader, wait } from './testing/reader_in_tests.ts';

setUpSkia();

const readers: TestReader[] = [];

function newReader(...args: ConstructorParameters<typeof TestReader>): TestReader {
  const reader = new TestReader(...args);
  readers.push(reader);
  return reader;
}

afterEach(async () => {
  for (const { engine } of readers.splice(0)) engine.dispose();
  WholeBookPagesCache.clearMemory();
  await wait(20);
});

/** Paragraphs that can be told apart: "c1p0 word0 word1 …". */
function chapter(name: string, paragraphs: number): string {
  const words = Array.from({ length: 60 }, (_, i) => `word${i}`).join(' ');
  return Array.from({ length: paragraphs }, (_, p) => `<p id="${name}p${p}">${name}p${p} ${words}.</p>`).join('');
}

test.skipIf(!corpus).each(['slide', 'scroll'] as const)(
  'ten times closed and opened again in %s mode',
  async (pageMode) => {
    const reader = newReader();
    const { engine } = reader;
    engine.applySettings(new ReaderSettings({ pageMode }));
    // The second one has a page with nothing but a picture there.
    for (const name of [
      'samples/wasteland.epub',
      'samples/haruko-jpeg.epub',
      'samples/regime-anticancer-arabic.epub',
    ]) {
      const bytes = corpusBook(name);
      await reader.open(bytes, { initialFraction: 0.5 });
      if (pageMode === 'scroll') engine.scrollTo(engine.scrollOffset + 333);
      else await engine.next();
      await reader.settle({ scrolled: true });
      const { cfi } = engine.lastLocation!;
      const where = () => [engine.sectionIndex, engine.pageIndex, engine.lastLocation!.cfi, reader.text.slice(0, 40)];
      const before = where();
      for (let i = 0; i < 10; i++) {
        engine.close();
        await reader.open(bytes, { initialCfi: cfi });
        await reader.settle();
        expect(where(), `${name}, time ${i}`).toEqual(before);
      }
    }
  },
);

test('the flow shows a place at its top, and the pages find it again', async () => {
  const reader = newReader();
  const { engine } = reader;
  await reader.open(
    testBook(
      [chapter('a', 3), chapter('b', 40)],
      [
        ['Top', '1.xhtml'],
        ['Inside', '1.xhtml#bp20'],
      ],
    ),
  );
  const apply = async (changes: Partial<ReaderSettings>) => {
    engine.applySettings(new ReaderSettings(changes));
    await reader.settle();
  };
  await apply({ pageMode: 'scroll' });
  expect(await engine.goToHref('1.xhtml#bp20')).toBe(true);
  expect(reader.text).toMatch(/^bp20/);
  const place = engine.lastLocation!.cfi;
  for (const changes of [
    {},
    { fontSize: 28 },
    { fontSize: 14 },
    { textIndent: false },
    {},
  ] as Partial<ReaderSettings>[]) {
    await apply({ ...changes, pageMode: 'slide' });
    expect(reader.text, JSON.stringify(changes)).toContain('bp20word0');
    await apply({ ...changes, pageMode: 'scroll' });
    expect(reader.text, JSON.stringify(changes)).toMatch(/^bp20/);
    expect(engine.lastLocation!.cfi).toBe(place);
  }
  // What the view rounds is no step away from the place.
  engine.scrollTo(engine.scrollOffset + 0.3);
  await reader.settle({ scrolled: true });
  expect(engine.lastLocation!.cfi).toBe(place);

  await engine.goToHref('1.xhtml');
  expect([engine.scrollOffset, reader.text.slice(0, 3)]).toEqual([0, 'bp0']);
});

test('a link leads to the anchor of that name where no element has the id', async () => {
  const reader = newReader();
  await reader.open(testBook([`${chapter('a', 90)}<h2><a name="ap0"/><a name="far off"/>Far off</h2>`]));
  expect(await reader.engine.goToHref('0.xhtml#far%20off')).toBe(true);
  expect(reader.text).toContain('Faroff');
  await reader.engine.goToHref('0.xhtml#ap0');
  expect(reader.text).toMatch(/^ap0/);
});

test('a flow that moves while it is laid out anew, and anew again, keeps its place', async () => {
  const reader = newReader();
  const { engine } = reader;
  const scroll = new ReaderSettings({ pageMode: 'scroll' });
  engine.applySettings(scroll);
  await reader.open(testBook([chapter('a', 300)]));
  await engine.goToHref('0.xhtml#ap200');
  for (const fontSize of [21, 24, 28]) {
    engine.applySettings(scroll.copyWith({ fontSize }));
    engine.scrollTo(engine.scrollOffset + 10);
  }
  await reader.settle();
  expect(reader.text).toMatch(/^ap200/);
});

test('a jump arrives although the view turns on the way, and the pages are numbered anew', async () => {
  const reader = newReader();
  const { engine } = reader;
  await reader.open(testBook([chapter('a', 200), chapter('b', 200)]));
  await engine.goToHref('0.xhtml#ap199');
  await reader.count();
  const jump = engine.goToHref('1.xhtml#bp150');
  engine.attachViewport(tablet, 1);
  expect(await jump).toBe(true);
  expect(reader.text).toContain('bp150word0');
  await reader.settle();
  await reader.count();
  expect(await engine.goToBookPage(1)).toBe(true);
});

test('a step of the scrolling text stops at the end of a chapter before it enters the next one', async () => {
  const reader = newReader();
  const { engine } = reader;
  engine.applySettings(new ReaderSettings({ pageMode: 'scroll' }));
  await reader.open(testBook([chapter('a', 9), chapter('b', 9)]));
  const seen: string[] = [];
  const steps = async (step: 'next' | 'prev') => {
    while (await engine[step]()) {
      await reader.settle();
      seen.push(`${engine.sectionIndex} ${Math.round(engine.scrollOffset)}`);
    }
  };
  await steps('next');
  const end = Math.round(engine.scrollOffset);
  expect(reader.text).toMatch(/bp8.*word59\.$/);
  const forwards = seen.splice(0);
  expect(forwards.filter((each) => each === `0 ${end}` || each === '1 0')).toEqual([`0 ${end}`, '1 0']);
  await steps('prev');
  expect(seen).toContain(`0 ${end}`);
  expect(seen.at(-1)).toBe('0 0');
});

test('a chapter that cannot be read is passed over, and told of once', async () => {
  const files = unzipSync(testBook([chapter('a', 1), chapter('b', 1), chapter('c', 1)], [['B', '1.xhtml']]));
  delete files['1.xhtml'];
  const damaged = zipSync(files);
  const device = new FakeDevice();
  const reader = newReader({ pagesCache: new WholeBookPagesCache(device.records) });
  const { engine } = reader;
  await reader.open(damaged);
  expect(await engine.next()).toBe(true);
  expect(reader.text).toMatch(/^cp0/);
  expect(await engine.goToHref('1.xhtml')).toBe(false);
  expect(await engine.prev()).toBe(true);
  expect(engine.neighborSection(0, 'next')).toBe(2);
  await reader.count();
  expect([engine.bookPageTotal, await device.records.keys()]).toEqual([2, []]);
  expect(reader.events.filter(({ kind }) => kind === 'sectionSkipped')).toEqual([
    { kind: 'sectionSkipped', sectionIndex: 1 },
  ]);

  // Nothing that can be read follows.
  const endless = { ...files };
  delete endless['2.xhtml'];
  await reader.open(zipSync(endless));
  expect(await engine.next()).toBe(false);
  await reader.settle();
  expect(reader.events).toContainEqual({ kind: 'sectionSkipped', sectionIndex: 2 });

  // The reader was in it when it broke.
  await reader.open(damaged, { initialCfi: 'epubcfi(/6/4!/4/2/1:0)', initialFraction: 0.5 });
  expect(reader.text).toMatch(/^cp0/);

  for (const name of ['0.xhtml', '2.xhtml']) delete files[name];
  await expect(reader.open(zipSync(files))).rejects.toThrow();
  expect(reader.events.at(-1)).toMatchObject({ kind: 'error' });
  expect(engine.isOpen).toBe(false);
});

test('an empty anchor in a long paragraph leads to the page of the words after it', async () => {
  const anchors = Array.from({ length: 300 }, (_, i) => `before${i}.<a id="a${i}"/> after${i}`);
  const reader = newReader();
  await reader.open(
    testBook([`<p>${anchors.join('<br/>And ')} it ends.<a id="end"/></p><h2>I <a id="h"/>Storms</h2>`]),
  );
  for (let i = 0; i < anchors.length; i += 7) {
    await reader.engine.goToHref(`0.xhtml#a${i}`);
    expect(reader.text).toContain(`after${i}`);
  }
  const startOf = async (id: string) => {
    await reader.engine.goToHref(`0.xhtml#${id}`);
    return reader.engine.lastLocation!.cfi;
  };
  expect([await startOf('end'), await startOf('h')]).toEqual(['epubcfi(/6/2!/4/2/1:0)', 'epubcfi(/6/2!/4/4/1:0)']);
});

test('text in tables is reached on the page that shows its row', async () => {
  const rows = Array.from({ length: 80 }, (_, i) => `<tr><td id="r${i}">row${i}</td><td>and row${i}b</td></tr>`).join(
    '',
  );
  const reader = newReader();
  const { engine } = reader;
  await reader.open(testBook([`<p>Before</p><table>${rows}</table><p>After</p>`], [['Row', '0.xhtml#r60']]));
  const found = await reader.find('row60b');
  expect(await engine.goToHref('0.xhtml#r60')).toBe(true);
  const page = engine.pageIndex;
  expect([page > 0, reader.text.includes('row60b')]).toEqual([true, true]);
  // The page begins inside the table and is found again by its own position.
  await engine.prev();
  await engine.next();
  const { cfi } = engine.lastLocation!;
  await engine.goToFraction(0);
  expect(engine.isCfiVisible(cfi)).toBe(false);
  await engine.goToCfi(cfi);
  expect([engine.pageIndex, engine.isCfiVisible(cfi)]).toEqual([page, true]);

  await engine.goToFraction(0);
  await engine.goToSearchHit(found);
  expect([engine.pageIndex, engine.highlights.flashRects.length]).toEqual([page, 1]);
  await reader.count();
  expect(await engine.describeBookmark(cfi)).toEqual({ page: page + 1, tocId: undefined });
  expect(reader.events.findLast((event) => event.kind === 'tocPages')?.pages).toEqual([page + 1]);
});

test('a row higher than a page is read on over the next ones, where its places and words are found', async () => {
  const label = Array.from({ length: 60 }, (_, i) => `label${i}.`);
  const text = Array.from({ length: 200 }, (_, i) => `text${i}.`);
  const reader = newReader();
  const { engine } = reader;
  await reader.open(testBook([`<table><tr><td>${label.join(' ')}</td><td>${text.join(' ')}</td></tr></table>`]));
  let read = '';
  do {
    read += reader.text;
    const { cfi } = engine.lastLocation!;
    const page = engine.pageIndex;
    expect(reader.missingAt(cfi)).toBeUndefined();
    await engine.goToCfi(cfi);
    expect(engine.pageIndex).toBe(page);
  } while (await engine.next());
  expect(read.match(/\w+\./g)!.toSorted()).toEqual([...label, ...text].toSorted());

  const last = engine.pageIndex;
  await reader.count();
  expect([engine.bookPageTotal, last > 0]).toEqual([last + 1, true]);
  const found = await reader.find('text199');
  await engine.goToFraction(0);
  await engine.goToSearchHit(found);
  expect(engine.pageIndex).toBe(last);
  const { left, top } = engine.highlights.flashRects[0]!;
  expect((await engine.performHit({ x: left + 5, y: top + 10 }, 'word'))?.text).toBe('text199');
  await engine.prev();
  expect(engine.highlights.flashRects).toEqual([]);
});

test.skipIf(!corpus)('going to a reported fraction arrives on the page that reported it', async () => {
  const reader = newReader();
  const { engine } = reader;
  await reader.open(corpusBook('books/war-and-peace.epub'), { initialFraction: 0.123 });
  for (let i = 0; i < 60; i++) {
    await engine.next();
    const { fraction } = engine.lastLocation!;
    const address = [engine.sectionIndex, engine.pageIndex];
    await engine.goToFraction(fraction);
    expect([engine.sectionIndex, engine.pageIndex]).toEqual(address);
  }
});

test('a spread runs on over the end of a chapter, and knows whose text is under a finger', async () => {
  for (const rtl of [false, true]) {
    const reader = newReader();
    const { engine } = reader;
    engine.attachViewport(tablet, 1);
    await reader.open(testBook([chapter('a', 1), '<p xml:lang="fr">Un petit chat</p>', chapter('c', 1)], [], { rtl }));
    await reader.settle();
    expect(engine.readerLayout.spread).toBe(true);
    const [first, second] = engine.visibleFragments;
    const [right, left] = rtl ? [first, second] : [second, first];
    expect(right!.offset.x - left!.offset.x).toBeGreaterThan(tablet.width / 2 - 1);
    const point = { x: second!.offset.x + 60, y: second!.offset.y + 15 };
    expect(await engine.performHit(point, 'sentence')).toMatchObject({ text: 'Un petit chat', language: 'fr' });

    expect(await engine.prepareTurn('next')).toBe(true);
    expect(engine.neighborPage('next')).toEqual({ section: 2, page: 0 });
    expect(engine.pagePictureFor(2, 0)?.size).toEqual(tablet);
    await engine.next();
    expect([engine.sectionIndex, await engine.next()]).toEqual([2, false]);
    // Only one page lies before the second one.
    await engine.goToSection(1);
    await engine.prev();
    expect(engine.sectionIndex).toBe(0);
  }
});

test('the newest opening wins, and tells the page before the place', async () => {
  const reader = newReader();
  const { engine } = reader;
  const told: string[] = [];
  engine.events.listen((event) => told.push(event.kind));
  engine.relocates.listen(() => told.push('location'));
  engine.ready.addListener(() => told.push(`ready ${engine.ready.value} ${engine.currentPicture !== undefined}`));
  const book = testBook([chapter('a', 20), chapter('b', 20)]);
  const first = reader.open(book, { initialFraction: 0.6 });
  const second = reader.open(book, { initialFraction: 0.6 });
  await expect(first).rejects.toMatchObject({ code: 'disposed', message: 'open superseded' });
  // Rotated while it opens.
  engine.attachViewport(tablet, 2);
  await second;
  await reader.settle();
  expect(told.slice(0, 3)).toEqual(['ready true true', 'ready', 'location']);
  expect([engine.sectionIndex, engine.currentSectionLayout!.spec.width, engine.currentPicture!.size]).toEqual([
    1,
    (tablet.width - 24) / 2,
    tablet,
  ]);

  const third = reader.open(book);
  engine.close();
  await expect(third).rejects.toThrow('open superseded');
  engine.dispose();
  await expect(reader.open(book)).rejects.toThrow('reader disposed');
});

test('pages are numbered through the whole book once they are counted, and the count is kept', async () => {
  const pagesCache = new WholeBookPagesCache(new FakeDevice().records);
  const book = testBook(
    [chapter('a', 6), { body: chapter('n', 6), linear: false }, chapter('c', 12)],
    [
      ['A', '0.xhtml'],
      ['Note', '1.xhtml#np5'],
      ['End', '2.xhtml#cp11'],
      ['C', '2.xhtml#none'],
    ],
  );
  const reader = newReader({ pagesCache });
  const { engine } = reader;
  await reader.open(book);
  expect([engine.bookPageTotal, engine.currentBookPage, await engine.goToBookPage(1)]).toEqual([
    undefined,
    undefined,
    false,
  ]);
  await reader.count();
  await engine.next();
  const total = engine.bookPageTotal!;
  expect([engine.currentBookPage, total > 4]).toEqual([2, true]);
  const tocPages = () => reader.events.findLast((event) => event.kind === 'tocPages')?.pages;
  const inA = tocPages()![3]! - 1;
  expect(tocPages()).toEqual([1, undefined, total, inA + 1]);
  expect(await engine.goToBookPage(1000)).toBe(true);
  expect([engine.sectionIndex, engine.currentBookPage, reader.text.includes('cp11')]).toEqual([2, total, true]);
  expect(await engine.goToBookPage(inA)).toBe(true);
  expect([engine.sectionIndex, engine.pageIndex]).toEqual([0, inA - 1]);

  engine.applySettings(new ReaderSettings({ themeColor: 'night' }));
  expect([engine.currentBookPage, tocPages()![0]]).toEqual([inA, 1]);
  engine.applySettings(new ReaderSettings({ fontSize: 28 }));
  expect(engine.bookPageTotal).toBeUndefined();
  await reader.settle();
  expect(tocPages()).toBeUndefined();
  await reader.count();
  expect(engine.bookPageTotal).toBeGreaterThan(total);

  WholeBookPagesCache.clearMemory();
  engine.applySettings(new ReaderSettings());
  await reader.open(book);
  expect(engine.bookPageTotal).toBe(total);
});

test('a text that scrolls by itself shows as one column, and stops on the page it had reached', async () => {
  const reader = newReader();
  const { engine } = reader;
  engine.attachViewport(tablet, 1);
  await reader.open(testBook([chapter('a', 40), chapter('b', 2)]));
  await engine.next();
  const { cfi } = engine.lastLocation!;
  engine.setChromeVisible(true);
  engine.startAutoPage({ speed: 3, direction: 'vertical', guideColor: 'blue' });
  await reader.settle();
  expect([engine.isFlowing, engine.readerLayout.spread, engine.lastLocation!.cfi]).toEqual([true, false, cfi]);
  engine.scrollTo(engine.scrollOffset + 2000);
  await reader.settle({ scrolled: true });
  const reached = engine.lastLocation!.cfi;
  expect([reached === cfi, engine.scrollOffset > 2000]).toEqual([false, true]);
  const before = engine.scrollOffset;
  await wait(60);
  expect([engine.scrollOffset, engine.autoPageGuide.value]).toEqual([before, undefined]);
  engine.setChromeVisible(false);
  expect(engine.autoPageGuide.value).toBeDefined();
  await wait(60);
  expect(engine.scrollOffset).toBeGreaterThan(before);
  engine.stopAutoPage();
  await reader.settle();
  expect([engine.isFlowing, engine.readerLayout.spread, reader.missingAt(reached)]).toEqual([false, true, undefined]);
  expect(reader.events.filter(({ kind }) => kind === 'autoPageStopped')).toHaveLength(1);
});

test('text that scrolls by itself tells its place when asked, and waits while it is covered', async () => {
  const reader = newReader();
  const { engine } = reader;
  await reader.open(testBook([chapter('a', 40)]));
  engine.startAutoPage({ speed: 3, direction: 'vertical', guideColor: 'none' });
  await reader.settle();
  engine.scrollTo(2000);
  const told = reader.locations.length;
  const { cfi } = engine.presentLocation!;
  expect([cfi === engine.lastLocation!.cfi, reader.missingAt(cfi), reader.locations.length]).toEqual([
    false,
    undefined,
    told,
  ]);

  engine.setCovered(true);
  engine.setChromeVisible(false);
  await wait(60);
  expect([engine.scrollOffset, engine.autoPageActive]).toEqual([2000, true]);
  engine.setCovered(false);
  await expect.poll(() => engine.scrollOffset).toBeGreaterThan(2000);
});

test('the chapters around another one are made ready though its text scrolls on at once', async () => {
  const reader = newReader();
  const { engine } = reader;
  engine.applySettings(new ReaderSettings({ pageMode: 'scroll' }));
  await reader.open(testBook(['a', 'b', 'c', 'd', 'e'].map((name) => chapter(name, 40))));
  const expectReady = (sections: readonly number[]) => {
    const laidOut = () => [...engine['_session']!.book.layouts.layouts.keys()].sort();
    return expect.poll(laidOut, { timeout: 10_000 }).toEqual(sections);
  };
  await expectReady([0, 1]);
  engine.relocates.listen(() => queueMicrotask(() => engine.scrollTo(engine.scrollOffset + 2)));
  await engine.goToSection(3);
  await expectReady([2, 3, 4]);
});

test('a place that is told again with its numbers is the same place; in another layout it is not', async () => {
  const reader = newReader();
  const { engine, locations } = reader;
  await reader.open(testBook([chapter('a', 20)]));
  await expect.poll(() => engine.lastLocation!.location).toBe(1);
  engine.applySettings(new ReaderSettings({ fontSize: 28 }));
  await reader.settle();
  await engine.next();
  expect(locations.map((each, i) => isSamePlace(locations[i - 1], each))).toEqual([false, true, false, false]);
});

test('the saved place stays where it is, in whatever shapes the book is opened by turns', async () => {
  const reader = newReader();
  const { engine } = reader;
  const book = testBook([chapter('a', 40)]);
  await reader.open(book, { initialFraction: 0.7 });
  const { cfi } = engine.lastLocation!;
  for (const shape of [tablet, { width: 844, height: 390 }]) {
    engine.close();
    engine.attachViewport(shape, 1);
    await reader.open(book, { initialCfi: cfi });
    expect([engine.lastLocation!.cfi, reader.missingAt(cfi)]).toEqual([cfi, undefined]);
  }
});

test('the place told of scrolled text is on view, however little of a line is left above it', async () => {
  const reader = newReader();
  const { engine } = reader;
  engine.applySettings(new ReaderSettings({ pageMode: 'scroll' }));
  await reader.open(testBook([chapter('a', 10)]));
  for (let offset = 0; offset < 400; offset += 0.7) {
    engine.scrollTo(offset);
    expect(engine.isCfiVisible(engine.presentLocation!.cfi), `at ${offset}`).toBe(true);
  }
});

test('of several chapters in a file, the one that the reader is in is told and stands above the page', async () => {
  const reader = newReader();
  const { engine } = reader;
  const contents = [
    ['One', '0.xhtml'],
    ['Two', '0.xhtml#ap10'],
    ['', '0.xhtml#ap20'],
    ['Three', '0.xhtml#ap30'],
    ['Four', '2.xhtml#none'],
  ] as const;
  await reader.open(testBook([chapter('a', 40), chapter('b', 9), chapter('c', 9)], contents));
  const paint = vi.spyOn(PagePainter.prototype, 'paint');
  const cases = [
    ['0.xhtml#ap5', 0, 'One', 'One'],
    // It begins in the middle of its page.
    ['0.xhtml#ap10', 1, 'Two', 'One'],
    ['0.xhtml#ap15', 1, 'Two', 'Two'],
    ['0.xhtml#ap25', 2, undefined, 'Two'],
    ['1.xhtml#bp5', 3, 'Three', 'Three'],
    ['2.xhtml#cp5', 4, 'Four', 'Four'],
  ] as const;
  for (const [href, ...expected] of cases) {
    await engine.goToHref(href);
    const { tocId, chapterTitle } = engine.lastLocation!;
    const header = paint.mock.calls.findLast(([page]) => page.fragments === engine.currentPage!.fragments)![4];
    expect([tocId, chapterTitle, header], href).toEqual(expected);
  }
  paint.mockRestore();
});
