import type { BookInfo, TocEntry } from '../book/book_info.ts';

/** A book's contents by the sections that its entries lead to. */
export class BookContents {
  readonly entries: readonly TocEntry[];
  /** Spine index of each entry; -1 for one that leads to no section. */
  readonly sections: readonly number[];

  constructor({ toc, spine }: BookInfo) {
    const indexOf = new Map<string, number>();
    for (const { href, index } of spine) if (!indexOf.has(href)) indexOf.set(href, index);
    this.entries = toc;
    this.sections = toc.map(({ href }) => indexOf.get(splitHref(href).path) ?? -1);
  }

  /** The last entry that a section falls under. */
  entryOf(section: number): TocEntry | undefined {
    return this._entriesUpTo(section).at(-1);
  }

  /** What stands above a section's pages. An entry without a name leaves the one before it. */
  chapterLabel(section: number): string | undefined {
    return this._entriesUpTo(section)
      .findLast(({ label }) => label.trim() !== '')
      ?.label.trim();
  }

  private _entriesUpTo(section: number): readonly TocEntry[] {
    const beyond = this.sections.findIndex((each) => each > section);
    const end = beyond < 0 ? this.entries.length : beyond;
    return this.entries.filter((_, i) => i < end && this.sections[i]! >= 0);
  }
}

/** A link's path and what follows its first "#"; undefined when there is no "#". */
export function splitHref(href: string): { readonly path: string; readonly fragment: string | undefined } {
  const at = href.indexOf('#');
  return at < 0 ? { path: href, fragment: undefined } : { path: href.slice(0, at), fragment: href.slice(at + 1) };
}

/** A link that leads out of the book. */
export function isExternal(href: string): boolean {
  return href.includes('://') || href.startsWith('mailto:');
}
