import serifUrl from '../../assets/fonts/noto_serif_400.woff2?url';
import { BookDocument } from '../../src/engine/book/book_document.ts';
import { FontRegistry } from '../../src/engine/layout/font_registry.ts';
import { ImageStore } from '../../src/engine/layout/image_store.ts';
import { LayoutSpec } from '../../src/engine/layout/layout_spec.ts';
import { PaintSpec } from '../../src/engine/layout/paint_spec.ts';
import { SectionLayout } from '../../src/engine/layout/section_layout.ts';
import { prepareSection } from '../../src/engine/layout/section_resources.ts';
import { ReaderSettings } from '../../src/engine/settings/reader_settings.ts';
import type { SectionModel } from '../../src/engine/worker/section_model.ts';
import { BookWorker } from '../../src/engine/worker/book_worker.ts';
import { loadSkiaInBrowser } from '../../src/skia/load_in_browser.ts';
import { skiaMemory } from '../../src/skia/skia.ts';
import { Reading } from './reading.ts';

/** Runs in the browser; the other side calls these functions and prints what they answer. */

const view = { width: 390, height: 844 };
const paint = PaintSpec.fromTheme('white', 2);
const noImages = () => new ImageStore(async () => undefined, async () => undefined);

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
  models = book.info.spine.map((item) => book.section(item.index));
  document.fonts.add(await new FontFace('Noto Serif', `url(${serifUrl})`).load());
}

interface WholeBook {
  readonly time: number;
  readonly pages: number;
  /** Of each step, with the length of the text it laid out. */
  readonly steps: readonly { readonly time: number; readonly length: number }[];
}

/** Every section's layout with its pages, one after the other. */
async function wholeBook(): Promise<WholeBook> {
  const spec = specFor();
  const fonts = new FontRegistry();
  const steps: { time: number; length: number }[] = [];
  let pages = 0;
  const start = performance.now();
  for (const model of models) {
    const resources = await prepareSection(model, spec, fonts, noImages());
    const layout = new SectionLayout(model.index, spec);
    let before = performance.now();
    for (const _ of layout.steps(model, resources, () => paint)) {
      const now = performance.now();
      steps.push({ time: now - before, length: layout.blocks.at(-1)!.textMap.length });
      before = now;
    }
    pages += layout.pages.length;
    layout.dispose();
  }
  return { time: performance.now() - start, pages, steps };
}

/** The browser's own engine with the same texts, font, size and width. */
function browserLayout(): { oneByOne: number; bulk: number; height: number } {
  const { contentWidth, fontSize, lineHeight } = specFor();
  const column = document.createElement('div');
  column.style.cssText = `width:${contentWidth}px;font:${fontSize}px/${Math.round(fontSize * lineHeight)}px "Noto Serif"`;
  document.body.append(column);
  const texts = models.flatMap((model) => model.text.leaves.map((leaf) => leaf.text));
  const paragraph = (text: string) => {
    const element = document.createElement('div');
    element.textContent = text;
    return element;
  };

  let start = performance.now();
  let height = 0;
  for (const text of texts) {
    const element = paragraph(text);
    column.append(element);
    height += element.offsetHeight;
    element.remove();
  }
  const oneByOne = performance.now() - start;

  start = performance.now();
  column.append(...texts.map(paragraph));
  height += column.offsetHeight;
  const bulk = performance.now() - start;
  column.remove();
  return { oneByOne, bulk, height };
}

export const bench = {
  load,
  wholeBook,
  browserLayout,
  firstPage: () => new Reading(bytes).firstPage(),
  newFontSize: () => new Reading(bytes).newFontSize(6000),
  readABit: () => new Reading(bytes).readABit(),
  memory: skiaMemory,
};
export type Bench = typeof bench;
Object.assign(globalThis, { bench });
