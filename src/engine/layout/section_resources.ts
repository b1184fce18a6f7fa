import { debugLog, describeError } from '../../common/debug_log.ts';
import type { Size } from '../../common/geometry.ts';
import type { SectionModel } from '../book/section_model.ts';
import type { BlockBox } from '../box/boxes.ts';
import type { FontRegistry } from './font_registry.ts';
import type { ImageStore } from './image_store.ts';
import type { LayoutSpec } from './layout_spec.ts';
import { SectionFonts } from './section_fonts.ts';
import type { SectionResources } from './section_layout.ts';

/**
 * Finds image sizes and loads fonts for a section. Answers at once, without a promise, when there is nothing to
 * wait for, so that the page that the reader waits for can be laid out in the same turn.
 */
export function prepareSection(
  model: SectionModel,
  spec: LayoutSpec,
  fonts: FontRegistry,
  images: ImageStore,
): SectionResources | Promise<SectionResources> {
  const paths = imagePathsOf(model.boxes);
  const needsOwnFonts = spec.fontFamilies.length === 0 && model.fontFaces.length > 0;
  if (paths.size === 0 && !needsOwnFonts) {
    return withFonts(new SectionFonts(fonts.fonts, spec, new Map(), model), new Map());
  }
  return (async () => {
    const sizes = new Map<string, Size>();
    for (const path of paths) {
      const size = await images.sizeOf(path);
      if (size) sizes.set(path, size);
    }
    const embedded = needsOwnFonts
      ? await fonts.loadFaces(model.fontFaces, (path) => images.bytesOf(path))
      : new Map<string, string>();
    return withFonts(new SectionFonts(fonts.fonts, spec, embedded, model), sizes);
  })();
}

function withFonts(
  fonts: SectionFonts,
  imageSizes: ReadonlyMap<string, Size>,
): SectionResources | Promise<SectionResources> {
  const missing = fonts.book.missingOf(fonts.plan);
  if (missing.length === 0) return { fonts, imageSizes };
  return fonts.book.load(missing).then(
    () => ({ fonts, imageSizes }),
    (error: unknown) => {
      if (fonts.book.isEmpty) throw error;
      // A page with some boxes for letters is still better than none.
      debugLog(`Fonts are missing: ${describeError(error)}`);
      return { fonts, imageSizes };
    },
  );
}

/** The archive paths of all images in the boxes, those within texts and tables included. */
export function imagePathsOf(boxes: readonly BlockBox[]): ReadonlySet<string> {
  const paths = new Set<string>();
  const collect = (box: BlockBox) => {
    if (box.kind === 'image') paths.add(box.path);
    if (box.kind === 'paragraph') for (const item of box.items) if (item.kind === 'image') paths.add(item.path);
    if (box.kind === 'table') for (const row of box.rows) for (const cell of row.cells) collect(cell.content);
  };
  boxes.forEach(collect);
  return paths;
}
