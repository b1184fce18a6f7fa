import type { BookInfo, TocEntry } from '../../book/book_info.ts';
import { chapterOf, tocSections } from '../../worker/chapters.ts';

/** A book's contents by the sections that its entries lead to. */
export class BookContents {
  readonly entries: readonly TocEntry[];
  /** Spine index of each entry; -1 for one that leads to no section. */
  readonly sections: readonly number[];
  private readonly _named: readonly TocEntry[];
  private readonly _namedSections: readonly number[];

  constructor(info: BookInfo) {
    const sections = tocSections(info);
    const isNamed = (i: number) => info.toc[i]!.label.trim() !== '';
    this.entries = info.toc;
    this.sections = sections;
    this._named = info.toc.filter((_, i) => isNamed(i));
    this._namedSections = sections.filter((_, i) => isNamed(i));
  }

  /** The entry that a section falls under. */
  entryOf(section: number): TocEntry | undefined {
    return chapterOf(this.entries, this.sections, section);
  }

  /** What stands above a section's pages. An entry without a name leaves the one before it. */
  chapterLabel(section: number): string | undefined {
    return chapterOf(this._named, this._namedSections, section)?.label.trim();
  }
}
