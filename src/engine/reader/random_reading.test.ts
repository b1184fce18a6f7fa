import { afterEach, expect, test, vi } from 'vitest';
import { shortBooks } from '../../../service/content/catalog/short_books.ts';
import { corpus, corpusBook } from '../../../tools/corpus.ts';
import { rasterise } from '../../skia/picture.ts';
import { setUpSkia } from '../../skia/testing/skia_in_tests.ts';
import { imageResourceLimits } from '../layout/image_store.ts';
import { ReaderSettings } from '../settings/reader_settings.ts';
import { picturesOf } from './place/visible_pictures.ts';
import type { ReaderEngine } from './reader_engine.ts';
import { pictureBook, pictureColor } from './testing/picture_book.ts';
import { phone, tablet, TestReader, wait } from './testing/reader_in_tests.ts';
import { paintFlow } from './views/paint_flow.ts';

setUpSkia();

const ofCorpus = [
  'books/war-and-peace.epub',
  'books/live-manual.ja.epub',
  'books/debian-edu-zh-cn.epub',
  'samples/regime-anticancer-arabic.epub',
  'samples/internallinks.epub',
  'samples/childrens-literature.epub',
  'samples/haruko-jpeg.epub',
  'idpf/epub30-test-0100.epub',
];
const ofEveryCheckout = ['Vuna User Guide', 'Aladdin'];
const heavy = 'a book heavy with pictures';
const books = [
  ...(corpus ? ofCorpus : []).map((name) => ({ name, file: () => corpusBook(name) })),
  ...ofEveryCheckout.map((name) => ({ name, file: shortBooks().find(({ title }) => title === name)!.file })),
  { name: heavy, file: heavyBook },
];

const { maxDecodedBytes } = imageResourceLimits;
const setPictureRoom = (bytes: number) => Object.assign(imageResourceLimits, { maxDecodedBytes: bytes });
afterEach(() => setPictureRoom(maxDecodedBytes));

/** Chapters of plates, of many pictures in a text and in a table, and of one page. */
function heavyBook(): Uint8Array {
  const many = (from: number, each: (i: number) => string) =>
    Array.from({ length: 12 }, (_, i) => each(from + i)).join('');
  const words = 'Words about what the pictures show, and about some other things. '.repeat(8);
  const plates = (from: number) => many(from, (i) => `<p>${i}</p><img src="${i}.png"/>`);
  return pictureBook(
    [
      plates(0),
      `<p>${words}</p>`,
      `<img src="0.png"/><p>${words}</p>`,
      `<p>${many(12, (i) => `${words} <img src="${i}.png" width="90"/> `)}</p>`,
      `<table>${many(0, (i) => `<tr><td>Row ${i}</td><td>as <img src="${i}.png" width="60"/></td></tr>`)}</table>`,
      plates(12),
    ],
    Array.from({ length: 24 }, (_, i) => ({ width: 300, height: 400 + 8 * i })),
  );
}

/** Those whose middle has another colour than all pictures of the heavy book. */
function emptyFrames(engine: ReaderEngine): string[] {
  const { view } = engine['_context'].geometry.value;
  const image = rasterise(view.width, view.height, (canvas) => {
    if (engine.isFlowing) paintFlow(canvas, engine, view, engine.scrollOffset);
    else canvas.drawPicture(engine.currentPicture!);
  });
  const pixels = new DataView(image.readPixels().slice().buffer);
  image.dispose();
  return picturesOf(engine.visibleFragments)
    .filter(({ rect }) => {
      const x = Math.round((rect.left + rect.right) / 2);
      const y = Math.round((Math.max(rect.top, 0) + Math.min(rect.bottom, view.height)) / 2);
      return pixels.getUint32(4 * (y * view.width + x)) >>> 8 !== (pictureColor & 0xffffff);
    })
    .map(({ picture }) => picture.path);
}

/** None of these leads the reader elsewhere. */
const changes = ['resize', 'insets', 'font', 'indent', 'theme', 'mode', 'layout', 'mark', 'prepare'];

/** Other walks now and then: `SEED=600 npx vitest run random_reading`. */
const firstSeed = Number(process.env['SEED'] ?? 1);

/** The same numbers for the same seed. */
function randomOf(seed: number): () => number {
  let state = seed;
  return () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / 2 ** 32;
  };
}

test.each(books)(
  'a hundred and thirty random things in $name',
  async (book) => {
    const random = randomOf(firstSeed + books.indexOf(book));
    const pick = <T>(from: readonly T[]): T => from[Math.floor(random() * from.length)]!;
    const reader = new TestReader();
    const { engine } = reader;
    const bytes = book.file();
    // As much as a quarter of its pictures take.
    if (book.name === heavy) setPictureRoom(4 * 2 ** 20);
    let settings = new ReaderSettings();
    const apply = (changes: Partial<ReaderSettings>) => engine.applySettings((settings = settings.copyWith(changes)));
    const reopen = () => reader.open(bytes, { initialCfi: engine.lastLocation?.cfi ?? '' });
    let searches = 0;

    const actions: Record<string, () => unknown> = {
      next: () => engine.next(),
      prev: () => engine.prev(),
      prepare: () => engine.prepareTurn(pick(['next', 'prev'])),
      fraction: () => engine.goToFraction(random()),
      section: () => engine.goToSection(Math.floor(random() * (engine.book?.spine.length ?? 1))).catch(() => false),
      position: () => engine.goToCfi(pick(reader.locations)?.cfi ?? ''),
      contents: () => engine.goToHref(pick(engine.book?.toc ?? [])?.href ?? ''),
      idle: () => reader.idle(20),
      number: () => engine.goToBookPage(Math.floor(random() * 500)),
      // A finger gets no farther than what is laid out.
      scroll: () => engine.scrollTo(random() * (engine.currentSectionLayout?.flowHeight ?? 0)),
      resize: () => engine.attachViewport(pick([phone, tablet, { width: 844, height: 390 }]), pick([1, 2])),
      insets: () => engine.setSafeInsets({ top: pick([0, 47]), bottom: pick([0, 34]), left: 0, right: 0 }),
      font: () => apply({ fontSize: pick([14, 18, 28]) }),
      indent: () => apply({ textIndent: random() < 0.5 }),
      theme: () => apply({ themeColor: pick(['white', 'night']) }),
      mode: () => apply({ pageMode: pick(['simulation', 'slide', 'scroll']) }),
      layout: () => apply({ layoutMode: pick(['auto', 'single', 'spread']) }),
      search: () => engine.search(pick(['a', 'the', '的', 'ال']), ++searches),
      found: () => {
        const found = reader.events.findLast((event) => event.kind === 'searchResult');
        return found && engine.goToSearchHit(pick(found.results).cfi);
      },
      mark: () => engine.setAnnotationCfis([engine.lastLocation?.cfi ?? '']),
      tap: () => engine.performHit({ x: random() * 390, y: random() * 844 }, pick(['word', 'sentence', 'paragraph'])),
      autoPage: () =>
        engine.startAutoPage({ speed: 3, direction: pick(['horizontal', 'vertical']), guideColor: 'blue' }),
      stopAutoPage: () => engine.stopAutoPage(),
      close: () => engine.close(),
      reopen: () => reopen().catch((error: Error) => expect(error.message).toBe('open superseded')),
    };

    const done: string[] = [];
    const running: unknown[] = [];
    let scrolled = false;
    try {
      await reader.open(bytes);
      for (let i = 0; i < 130; i++) {
        const name = pick(Object.keys(actions));
        done.push(name);
        running.push(actions[name]!());
        // Some things come one upon the other.
        scrolled ||= ['scroll', 'next', 'prev', 'autoPage'].includes(name);
        if (random() < 0.5) continue;
        await Promise.all(running.splice(0));
        if (!engine.isOpen) await reopen();
        engine.stopAutoPage();
        await reader.settle({ scrolled });
        scrolled = false;
        const { cfi, sectionIndex } = engine.lastLocation!;
        const missing = sectionIndex === engine.sectionIndex ? reader.missingAt(cfi) : `section ${sectionIndex}`;
        expect(missing, `${missing} at ${cfi} is not on the page after ${done.join(', ')}`).toBeUndefined();
        expect(engine.isFlowing || engine.currentPicture !== undefined, `a picture after ${done.join(', ')}`).toBe(
          true,
        );
        if (book.name === heavy) {
          engine.highlights.clearAll();
          await vi.waitFor(() => expect(emptyFrames(engine), `empty after ${done.join(', ')}`).toEqual([]), 5000);
        }
        if (random() < 0.7) continue;
        for (let n = Math.floor(random() * 5); n > 0; n--) {
          done.push(pick(changes));
          actions[done.at(-1)!]!();
        }
        await reader.settle();
        expect(engine.lastLocation!.cfi, `the place is kept after ${done.join(', ')}`).toBe(cfi);
      }
      expect(reader.events.filter((event) => event.kind === 'error')).toEqual([]);
    } finally {
      engine.dispose();
      await wait(50);
    }
  },
  60_000,
);
