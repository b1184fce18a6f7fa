import { ReaderEngine } from '../../src/engine/reader/reader_engine.ts';
import { ReaderSettings } from '../../src/engine/settings/reader_settings.ts';
import { PlatformTextSegmenter } from '../../src/engine/text/platform_text_segmenter.ts';
import { RuleTextSegmenter } from '../../src/engine/text/rule_text_segmenter.ts';

/** Measures the reader as the app uses it. Runs in the browser. */
export class Reading {
  private readonly _bytes: Uint8Array<ArrayBuffer>;
  private readonly _view = { width: innerWidth, height: innerHeight };

  constructor(bytes: Uint8Array<ArrayBuffer>) {
    this._bytes = bytes;
  }

  /** From the tap on a book to the picture of its first page, with a thread that waits as it does in the app. */
  async firstPage(): Promise<number> {
    const engine = this._newEngine();
    const bytes = this._bytes.slice();
    const start = performance.now();
    await engine.open(bytes, 'book', 'book.epub', 'en');
    if (!engine.currentPicture) throw new Error('No page shows.');
    const time = performance.now() - start;
    await rest(1000);
    engine.dispose();
    return time;
  }

  /** In a chapter of some eight pages, from the new size to the picture of the present page in its middle. */
  async newFontSize(chapterLength: number): Promise<number> {
    const engine = this._newEngine();
    const { spine } = await engine.open(this._bytes.slice(), 'book', 'book.epub', 'en');
    const sizes = spine.map(({ size }) => Math.abs(size - chapterLength));
    await engine.goToSection(sizes.indexOf(Math.min(...sizes)));
    await rest(500);
    const pages = engine.currentSectionLayout!.pages.length;
    for (let i = 0; i < pages >> 1; i++) await engine.next();
    return timeOfFontSize(engine, 21);
  }

  /** The same near the book's end. */
  async farFontSize(fontSize: number): Promise<number> {
    const engine = this._newEngine();
    await engine.open(this._bytes.slice(), 'book', 'book.epub', 'en', { initialFraction: 0.95 });
    await rest(1000);
    return timeOfFontSize(engine, fontSize);
  }

  /** A book opened, turned a few times and closed. */
  async readABit(): Promise<void> {
    const engine = this._newEngine();
    await engine.open(this._bytes.slice(), 'book', 'book.epub', 'en', { initialFraction: Math.random() });
    for (let i = 0; i < 5; i++) await engine.next();
    engine.dispose();
    await rest(50);
  }

  private _newEngine(): ReaderEngine {
    const engine = new ReaderEngine(new PlatformTextSegmenter(new RuleTextSegmenter()));
    engine.attachViewport(this._view, devicePixelRatio);
    return engine;
  }
}

/** Closes the book. */
async function timeOfFontSize(engine: ReaderEngine, fontSize: number): Promise<number> {
  const before = engine.lastLocation!.cfi;
  await rest(500);
  const start = performance.now();
  engine.applySettings(new ReaderSettings({ fontSize }));
  while (engine.visibleFragments.length === 0) await new Promise((resolve) => setTimeout(resolve));
  const time = performance.now() - start;
  if (!engine.isCfiVisible(before)) throw new Error('The place was lost.');
  engine.dispose();
  return time;
}

function rest(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}
