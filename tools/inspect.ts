import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { describeError } from '../src/common/debug_log.ts';
import { BookDocument } from '../src/engine/book/book_document.ts';
import { BookOpenException } from '../src/engine/book/book_errors.ts';
import { describePage } from '../src/engine/layout/describe_page.ts';
import { FontRegistry } from '../src/engine/layout/font_registry.ts';
import { ImageStore, imageResourceLimits } from '../src/engine/layout/image_store.ts';
import { LayoutEngine } from '../src/engine/layout/layout_engine.ts';
import { LayoutScheduler } from '../src/engine/layout/layout_scheduler.ts';
import { LayoutSpec } from '../src/engine/layout/layout_spec.ts';
import { PaintSpec } from '../src/engine/layout/paint_spec.ts';
import type { SectionLayout } from '../src/engine/layout/section_layout.ts';
import { PagePainter } from '../src/engine/paint/page_painter.ts';
import { SmallText } from '../src/engine/paint/small_text.ts';
import { ReaderSettings } from '../src/engine/settings/reader_settings.ts';
import { appFonts } from '../src/skia/app_fonts.ts';
import { loadSkiaInNode } from '../src/skia/load_in_node.ts';
import { rasterise } from '../src/skia/picture.ts';

const usage = `npm run inspect -- BOOK.epub [options]
  --size 390x844       page size in CSS pixels
  --dpr 2              device pixels a CSS pixel, for pictures
  --settings JSON      reading preferences in their stored form, such as '{"fontSize": 20}'
  --section N          only this section of the reading order, from 0
  --layout             what each page shows, and where
  --png FOLDER         each page as a picture, sNNN-pNNN.png`;

class UsageError extends Error {}

interface Options {
  readonly file: string;
  readonly width: number;
  readonly height: number;
  readonly dpr: number;
  readonly settings: ReaderSettings;
  readonly section: number | undefined;
  readonly layout: boolean;
  readonly png: string | undefined;
}

function readOptions(): Options {
  const { values, positionals } = parseArgs({
    allowPositionals: true,
    options: {
      size: { type: 'string', default: '390x844' },
      dpr: { type: 'string', default: '2' },
      settings: { type: 'string', default: '{}' },
      section: { type: 'string' },
      layout: { type: 'boolean', default: false },
      png: { type: 'string' },
    },
  });
  const size = /^(\d+)x(\d+)$/.exec(values.size);
  const dpr = Number(values.dpr);
  const section = values.section === undefined ? undefined : Number(values.section);
  if (positionals.length !== 1) throw new UsageError('Name one book.');
  if (!size) throw new UsageError('A size looks like 390x844.');
  if (!(dpr > 0)) throw new UsageError('The device pixels are a number above 0.');
  if (section !== undefined && !Number.isInteger(section)) throw new UsageError('A section is a whole number.');
  return {
    file: positionals[0]!,
    width: Number(size[1]),
    height: Number(size[2]),
    dpr,
    settings: ReaderSettings.fromJson({ version: 2, ...(JSON.parse(values.settings) as object) }),
    section,
    layout: values.layout,
    png: values.png,
  };
}

async function inspect(options: Options): Promise<object> {
  await loadSkiaInNode();
  const start = performance.now();
  const elapsed = () => Math.round((performance.now() - start) * 10) / 10;
  const book = BookDocument.open(new Uint8Array(readFileSync(options.file)));
  const { info } = book;
  const times = { open: elapsed(), firstPage: 0, allPages: 0 };

  const images = new ImageStore(
    async (path) => book.bytesOf(path),
    async (path) => book.bytesOf(path, imageResourceLimits.maxFileBytes),
  );
  const fonts = new FontRegistry();
  const paint = PaintSpec.fromTheme(options.settings.themeColor, options.dpr, {
    backgroundStyle: options.settings.background,
  });
  const engine = new LayoutEngine(fonts, images, paint, new LayoutScheduler(setImmediate));
  const spec = LayoutSpec.fromSettings(options.settings, options, info);
  const painter = new PagePainter(
    {
      pageSize: options,
      safeTop: 0,
      safeBottom: 0,
      insetTop: spec.insets.top,
      insetBottom: spec.insets.bottom,
      insetLeft: spec.insets.left,
      insetRight: spec.insets.right,
    },
    new SmallText(info.language),
  );

  const sections: { index: number; pages: number; error?: string }[] = [];
  const pages: object[] = [];
  const wanted = info.spine.filter((item) => options.section === undefined || item.index === options.section);
  if (wanted.length === 0) throw new UsageError(`The book has no section ${options.section}.`);
  for (const { index } of wanted) {
    try {
      const model = book.section(index);
      const until = { section: index, block: 0, offset: 0 };
      if (times.firstPage === 0) {
        await engine.ensureLaidOut(index, model, spec, 'urgent', { until });
        times.firstPage = elapsed();
      }
      const layout = await engine.ensureLaidOut(index, model, spec, 'urgent');
      sections.push({ index, pages: layout.pages.length });
      for (const page of options.layout ? layout.pages : []) {
        pages.push({ section: index, page: page.pageIndex, fragments: describePage(page) });
      }
      if (options.png !== undefined) await drawPages(layout, painter, paint, images, options.png, info.title);
    } catch (error) {
      sections.push({ index, pages: 0, error: describeError(error) });
    }
    engine.evict(index);
  }
  times.allPages = elapsed();

  const { title, creator, language, rtl, prePaginated } = info;
  const linear = new Set(info.spine.filter((item) => item.linear).map((item) => item.index));
  return {
    book: {
      title,
      creator,
      language,
      rtl,
      prePaginated,
      spine: info.spine.map(({ href, linear: isLinear, size }) => ({ href, linear: isLinear, size })),
      toc: info.toc.map(({ label, href, depth }) => ({ label, href, depth })),
    },
    sections,
    pages: sections.reduce((sum, section) => sum + (linear.has(section.index) ? section.pages : 0), 0),
    times,
    ...(options.layout ? { layout: pages } : {}),
  };
}

async function drawPages(
  layout: SectionLayout,
  painter: PagePainter,
  paint: PaintSpec,
  images: ImageStore,
  folder: string,
  title: string,
): Promise<void> {
  mkdirSync(folder, { recursive: true });
  const { width, height, contentWidth, language } = layout.spec;
  await appFonts().load(appFonts().planLabel(`${title} 0123456789/`, language).files);
  for (const picture of layout.blocks.flatMap((block) => block.allPictures)) {
    picture.image = await images.load(picture.path, Math.round(contentWidth * paint.dpr));
  }
  const number = (value: number) => String(value).padStart(3, '0');
  for (const page of layout.pages) {
    const footer = `${page.pageIndex + 1} / ${layout.pages.length}`;
    const picture = painter.paint(page, paint, undefined, footer, title);
    const image = rasterise(Math.round(width * paint.dpr), Math.round(height * paint.dpr), (canvas) => {
      canvas.scale(paint.dpr);
      canvas.drawPicture(picture);
    });
    writeFileSync(join(folder, `s${number(page.sectionIndex)}-p${number(page.pageIndex)}.png`), image.encodePng());
    image.dispose();
    picture.dispose();
  }
}

function print(value: object): void {
  process.stdout.write(`${JSON.stringify(value, undefined, 1)}\n`);
}

try {
  print(await inspect(readOptions()));
} catch (error) {
  if (error instanceof BookOpenException) {
    print({ error: { code: error.code, message: error.message } });
    process.exitCode = 2;
  } else {
    console.error(`${describeError(error)}\n\n${usage}`);
    process.exitCode = 1;
  }
}
