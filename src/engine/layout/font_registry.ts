import { groupBy } from '../../common/group_by.ts';
import { appFonts, newBookFonts } from '../../skia/app_fonts.ts';
import type { FontBook } from '../../skia/font_book.ts';
import { looksLikeSfnt } from '../book/font_obfuscation.ts';
import type { EmbeddedFontFace } from '../book/section_model.ts';

type FontReader = (path: string) => Promise<Uint8Array | undefined>;

/** The fonts of the open book: the app's, and those that the book brings. */
export class FontRegistry {
  private _own: FontBook | undefined;
  /** By their files: chapters may use one name for different files, or two names for the same. */
  private _families = new Map<string, Promise<string | undefined>>();

  /** What the book's text is set in. Another one once the book's first own font has arrived. */
  get fonts(): FontBook {
    return this._own ?? appFonts();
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
      if (!families.has(key)) families.set(key, this._loadFamily(registeredName(key), paths, read));
      const registered = await families.get(key);
      if (registered === undefined) families.delete(key);
      else found.set(name, registered);
    }
    return found;
  }

  /** For the next book: no book shows in another's letters. */
  clear(): void {
    this._families = new Map();
    this._own?.dispose();
    this._own = undefined;
  }

  private async _loadFamily(name: string, paths: readonly string[], read: FontReader): Promise<string | undefined> {
    const families = this._families;
    const files: Uint8Array[] = [];
    for (const path of paths) {
      const bytes = await read(path);
      if (bytes && looksLikeSfnt(bytes)) files.push(bytes);
    }
    // The book may have been closed meanwhile.
    if (files.length === 0 || families !== this._families) return undefined;
    this._own ??= newBookFonts();
    for (const bytes of files) this._own.register(name, bytes);
    return name;
  }
}

/** "vuna-emb-" and the key's 31-bit FNV-1a hash over its UTF-16 units. */
export function registeredName(key: string): string {
  let hash = 2166136261;
  for (let i = 0; i < key.length; i++) {
    hash = Math.imul(hash ^ key.charCodeAt(i), 16777619) & 0x7fffffff;
  }
  return `vuna-emb-${hash}`;
}
