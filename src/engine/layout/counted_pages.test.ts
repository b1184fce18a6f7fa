import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { corpus, corpusBook } from '../../../tools/corpus.ts';
import { setUpSkia } from '../../skia/testing/skia_in_tests.ts';
import { BookDocument } from '../book/book_document.ts';
import { ReaderSettings } from '../settings/reader_settings.ts';
import { FontRegistry } from './font_registry.ts';
import { ImageStore } from './image_store.ts';
import { LayoutEngine } from './layout_engine.ts';
import { LayoutScheduler } from './layout_scheduler.ts';
import { LayoutSpec } from './layout_spec.ts';
import { PaintSpec } from './paint_spec.ts';
import type { SectionLayout } from './section_layout.ts';

setUpSkia();

/** Enough of a long book to meet its every kind of text. */
const sectionsPerBook = 3;

const looks = [
  { fontSize: 18, page: { width: 390, height: 844 } },
  { fontSize: 28, page: { width: 1024, height: 700 } },
];

test.skipIf(!corpus).each(['w3c', 'idpf', 'samples', 'books'])(
  'pages of %s are counted as they show',
  async (folder) => {
    for (const name of readdirSync(join(corpus!, folder)).filter((each) => each.endsWith('.epub'))) {
      const document = orNothing(() => BookDocument.open(corpusBook(join(folder, name))));
      if (!document) continue;
      const { info } = document;
      const images = new ImageStore(
        async (path) => document.bytesOf(path),
        async (path) => document.bytesOf(path),
      );
      const fonts = new FontRegistry();
      const engine = new LayoutEngine(
        fonts,
        images,
        PaintSpec.fromTheme('white', 1),
        new LayoutScheduler(setImmediate),
      );
      const step = Math.ceil(info.spine.length / sectionsPerBook);
      for (let index = 0; index < info.spine.length; index += step) {
        const model = orNothing(() => document.section(index));
        if (!model) continue;
        for (const { fontSize, page } of looks) {
          const spec = LayoutSpec.fromSettings(new ReaderSettings({ fontSize }), page, info);
          const counted = await engine.layOutAside(model, spec, 'urgent');
          const shown = await engine.ensureLaidOut(index, model, spec, 'urgent');
          expect(startsOf(counted!), `${name}, section ${index}, ${fontSize} px`).toEqual(startsOf(shown));
          counted!.dispose();
        }
      }
      engine.invalidateAll();
    }
  },
);

/** Some books are damaged. */
function orNothing<Value>(read: () => Value): Value | undefined {
  try {
    return read();
  } catch {
    return undefined;
  }
}

function startsOf({ pages }: SectionLayout): readonly string[] {
  return pages.map(({ start }) => `${start.block} ${start.offset}`);
}
