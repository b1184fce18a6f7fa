import { placeOfFragment } from '../../cfi/reading_place.ts';
import { splitHref } from '../../dom/links.ts';
import type { WholeBookPages } from '../caches/whole_book_pages_cache.ts';
import type { EngineContext } from '../context/engine_context.ts';
import type { OpenBook } from '../context/open_book.ts';
import { pageOfPlace } from '../place/layout_place.ts';
import type { LaidOutSection, Sections } from '../place/sections.ts';

/** Finds the page of each entry of the contents. */
export class TocPages {
  /** By entry, the page within its section. */
  private _local = new Map<number, number>();
  private _signature = '';
  /** The newest count: one that comes during a search is what that answers with. */
  private _pages: WholeBookPages | undefined;
  /** Tells whether the search under way is for the present layout. */
  private _search: (() => boolean) | undefined;

  constructor(
    private readonly _context: EngineContext,
    private readonly _book: OpenBook,
    private readonly _sections: Sections,
  ) {}

  /** Takes the entries' pages from a section that is laid out to its end. */
  note({ model, layout }: LaidOutSection): void {
    this._forgetOldLayout();
    const { entries, sections } = this._book.contents;
    for (const [i, { href }] of entries.entries()) {
      if (sections[i] !== model.index) continue;
      const { fragment } = splitHref(href);
      const place = fragment ? placeOfFragment(model, fragment) : undefined;
      this._local.set(i, place ? pageOfPlace(model, layout, place) : 0);
    }
  }

  /** Answers with an event: at once when no pages are counted, else when every entry is found. */
  async request(counted: WholeBookPages | undefined): Promise<void> {
    this._pages = counted;
    if (!counted) {
      this._context.events.emit({ kind: 'tocPages', pages: undefined });
      return;
    }
    if (this._search?.()) return;
    const sameLayout = this._context.generations.sameLayout();
    this._search = sameLayout;
    try {
      this._forgetOldLayout();
      for (const section of this._missingSections()) {
        // Entries of a section that can't be read have no page.
        await this._sections.inspect(section, (laidOut) => this.note(laidOut)).catch(() => undefined);
        if (!sameLayout()) return;
      }
    } finally {
      if (this._search === sameLayout) this._search = undefined;
    }
    const pages = this._pages;
    if (!pages) return;
    const found = this._book.contents.sections.map((section, i) => {
      const local = this._sections.isRead(section) ? (this._local.get(i) ?? this._firstPage(i)) : undefined;
      return local === undefined ? undefined : pages.prefix[section]! + local + 1;
    });
    this._context.events.emit({ kind: 'tocPages', pages: found });
  }

  /** An entry without a fragment needs no search: it is its section's first page. */
  private _firstPage(entry: number): number | undefined {
    return splitHref(this._book.contents.entries[entry]!.href).fragment ? undefined : 0;
  }

  private _missingSections(): Set<number> {
    const { sections } = this._book.contents;
    return new Set(
      sections.filter((section, i) => {
        return this._sections.isRead(section) && !this._local.has(i) && this._firstPage(i) === undefined;
      }),
    );
  }

  private _forgetOldLayout(): void {
    const { signature } = this._sections.spec;
    if (signature === this._signature) return;
    this._signature = signature;
    this._local = new Map();
  }
}
