import { groupBy } from '../../common/group_by.ts';
import { sha256Hex } from '../../common/sha256.ts';
import { appFonts } from '../../skia/app_fonts.ts';
import type { FontBook } from '../../skia/font_book.ts';
import { isWholeFont } from '../book/font_file.ts';
import type { EmbeddedFontFace } from '../book/section_model.ts';

type FontReader = (path: string) => Promise<Uint8Array<ArrayBuffer> | undefined>;

/** Adds the fonts that one book brings to the app's. */
export class FontRegistry {
  /** What the book's text is set in. */
  readonly fonts: FontBook;
  /** By their files: chapters may use one name for different files, or two names for the same. */
  private readonly _families = new Map<string, Promise<string | undefined>>();

  constructor(fonts = appFonts()) {
    this.fonts = fonts;
  }

  /**
   * Loads the fonts that a section names. Answers the family to use for each lower-case name of the book;
   * one without a usable file is left out, and tried again by the next section.
   */
  async loadFaces(faces: readonly EmbeddedFontFace[], read: FontReader): Promise<ReadonlyMap<string, string>> {
    const families = this._families;
    const found = new Map<string, string>();
    for (const [name, group] of groupBy(faces, (face) => face.family.toLowerCase())) {
      const paths = [...new Set(group.map((face) => face.path))];
      const key = paths.join('\n');
      if (!families.has(key)) families.set(key, this._loadFamily(paths, read));
      const registered = await families.get(key);
      if (registered === undefined) families.delete(key);
      else found.set(name, registered);
    }
    return found;
  }

  private async _loadFamily(paths: readonly string[], read: FontReader): Promise<string | undefined> {
    const files: Uint8Array<ArrayBuffer>[] = [];
    for (const path of paths) {
      const bytes = await read(path);
      if (bytes && isWholeFont(bytes)) files.push(bytes);
    }
    if (files.length === 0) return undefined;
    // Named by what is in them: no book shows in another's letters, and one that opens again adds nothing.
    const content = new Uint8Array(await new Blob(files).arrayBuffer());
    const name = `vuna-emb-${await sha256Hex(content)}`;
    this.fonts.register(name, files);
    return name;
  }
}
