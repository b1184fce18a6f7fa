/*
 * Holds one book in the page and offers the measurements on it as functions of a global object.
 * Loading fills the bytes, the document and the section models that the others share, so it has to
 * finish first. Whole-book runs lay out every section with fresh fonts and a changing font size,
 * while the browser's own layout gets the same paragraphs for comparison. The reading measurements
 * start from the bytes with a new reader each time.
 */
import { BookDocument } from '../../src/engine/book/book_document.ts';
import type { SectionModel } from '../../src/engine/book/section_model.ts';
import { epubOf, packageOf } from '../../src/engine/book/testing/test_epub.ts';
import { FontRegistry } from '../../src/engine/layout/font_registry.ts';
import { ImageStore } from '../../src/engine/layout/image_store.ts';
import { LayoutSpec } from '../../src/engine/layout/layout_spec.ts';
import { PaintSpec } from '../../src/engine/layout/paint_spec.ts';
import { SectionLayout } from '../../src/engine/layout/section_layout.ts';
import { prepareSection } from '../../src/engine/layout/section_resources.ts';
import { ReaderSettings } from '../../src/engine/settings/reader_settings.ts';
import { BookWorker } from '../../src/engine/worker/book_worker.ts';
import { loadSkiaInBrowser } from '../../src/skia/load_in_browser.ts';
import { forgetLetters } from '../../src/skia/sized_font.ts';
import { skiaMemory } from '../../src/skia/skia.ts';
import { layOutAtOnce, layOutOneByOne, loadBrowserFonts } from './browser_layout.ts';
import { Reading } from './reading.ts';

/** Runs in the browser; the other side calls these functions and prints what they answer. */

const view = { width: 390, height: 844 };
const paint = PaintSpec.fromTheme('white', 2);
/**
 * Finds no picture, so loading and decoding pictures stay out of the layout times.
 */
const noImages = () =>
  new ImageStore(
    async () => undefined,
    async () => undefined,
  );

let bytes: Uint8Array<ArrayBuffer>;
let book: BookDocument;
let models: SectionModel[];

function specFor(settings: Partial<ReaderSettings> = {}): LayoutSpec {
  return LayoutSpec.fromSettings(new ReaderSettings(settings), view, book.info);
}

async function load(): Promise<void> {
  BookWorker.prepare();
  await loadSkiaInBrowser();
  bytes = new Uint8Array(await (await fetch('book.epub')).arrayBuffer());
  book = BookDocument.open(bytes);
  // All sections are read in advance; the layout runs measure no parsing.
  models = book.info.spine.map((item) => book.section(item.index));
  await loadBrowserFonts();
}

/**
 * Also counted up by the far font size below. The sizes run from 17 to 18.9 in tenths and begin
 * again after 20 counts: a count of 12 gives 18.2.
 */
let rounds = 0;

/** Another font size each time: the paragraphs that were shaped before must not help. */
const nextSpec = () => specFor({ fontSize: 17 + (rounds++ % 20) / 10 });

interface Step {
  time: number;
  /** Of the text it laid out. */
  readonly length: number;
}

/** Lays all sections out, as they show or as the app counts their pages. */
async function layOut(spec: LayoutSpec, isAside: boolean): Promise<{ pages: number; steps: Step[] }> {
  // A new registry and forgotten letters make each run start cold, whatever ran before it.
  const fonts = new FontRegistry();
  forgetLetters(fonts.fonts);
  const steps: Step[] = [];
  let pages = 0;
  for (const model of models) {
    const resources = await prepareSection(model, spec, fonts, noImages());
    const layout = new SectionLayout(model.index, spec, isAside);
    // Taken after the section's resources are ready, so the first step is not charged for them.
    let before = performance.now();
    // The layout hands control back after each step, and the time between two such moments is the
    // step's length. This is how long the page could not have answered a touch.
    for (const _ of layout.steps(model, resources, () => paint)) {
      const now = performance.now();
      steps.push({ time: now - before, length: layout.blocks.at(-1)?.textMap.length ?? 0 });
      before = now;
    }
    pages += layout.pages.length;
    layout.dispose();
  }
  return { pages, steps };
}

const paragraphs = () => models.flatMap(({ boxes }) => boxes.filter((box) => box.kind === 'paragraph'));

/** The book's first million characters as a book of one chapter. */
function oneLongChapter(): Uint8Array<ArrayBuffer> {
  // Takes whole leaves until the body, tags included, reaches a million characters, so it may end
  // one leaf beyond. Dropping < and & keeps the text from breaking the XHTML.
  let body = '';
  for (const { text } of models.flatMap((model) => model.text.leaves)) {
    if (body.length < 1e6) body += `<p>${text.replace(/[<&]/g, '')}</p>`;
  }
  return epubOf({ 'book.opf': packageOf(['all.xhtml']), 'all.xhtml': `<html><body>${body}</body></html>` });
}

export const bench = {
  load,
  countPages: async () => (await layOut(nextSpec(), true)).pages,
  showPages: async () => (await layOut(nextSpec(), false)).pages,
  // First the default size laid out to show, then a new size laid out for counting. The caller
  // compares runs place by place, so this order must stay.
  steps: async () => [...(await layOut(specFor(), false)).steps, ...(await layOut(nextSpec(), true)).steps],
  browserOneByOne: () => layOutOneByOne(paragraphs(), nextSpec()),
  browserAtOnce: () => layOutAtOnce(paragraphs(), nextSpec()),
  firstPage: () => new Reading(bytes).firstPage(),
  newFontSize: () => new Reading(bytes).newFontSize(6000),
  farFontSize: () => new Reading(oneLongChapter()).farFontSize(22 + (rounds++ % 10)),
  readABit: () => new Reading(bytes).readABit(),
  memory: skiaMemory,
};
export type Bench = typeof bench;
// Code evaluated from outside can't reach a module's exports, only globals.
Object.assign(globalThis, { bench });
