import { expect, test } from 'vitest';
import { shortBooks } from '../../../service/content/catalog/short_books.ts';
import { corpus, corpusBook } from '../../../tools/corpus.ts';
import { setUpSkia } from '../../skia/testing/skia_in_tests.ts';
import { ReaderSettings } from '../settings/reader_settings.ts';
import { phone, tablet, TestReader, wait } from './testing/reader_in_tests.ts';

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
const books = [
  ...(corpus ? ofCorpus : []).map((name) => ({ name, file: () => corpusBook(name) })),
  ...ofEveryCheckout.map((name) => ({ name, file: shortBooks().find(({ title }) => title === name)!.file })),
];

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
