import { clamp } from '../../../common/clamp.ts';
import type { WholeBookPages } from '../caches/whole_book_pages_cache.ts';
import type { EngineContext } from '../context/engine_context.ts';
import type { OpenBook } from '../context/open_book.ts';
import type { SessionCalls } from '../context/session_calls.ts';
import type { PageAddress } from '../place/position.ts';
import type { Sections } from '../place/sections.ts';
import type { TocPages } from './toc_pages.ts';

/** Numbers the pages through the whole book. Counts them when nothing else is to do, unless they were stored. */
export class WholeBookCount {
  private _pages: WholeBookPages | undefined;
  private _signature: string | undefined;
  private _isCounting = false;
  private readonly _isOpen: () => boolean;

  constructor(
    private readonly _context: EngineContext,
    private readonly _book: OpenBook,
    private readonly _sections: Sections,
    private readonly _tocPages: TocPages,
    private readonly _calls: SessionCalls,
  ) {
    this._isOpen = _context.generations.sameBook();
  }

  /** Undefined until the pages of the present layout are counted. */
  get pages(): WholeBookPages | undefined {
    return this._signature === this._sections.spec.signature ? this._pages : undefined;
  }

  /** From 1. */
  numberOf({ section, page }: PageAddress): number | undefined {
    const before = this.pages?.prefix[section];
    return before === undefined ? undefined : before + page + 1;
  }

  /** The page with a number, or the nearest one. */
  addressOf(number: number): PageAddress | undefined {
    const { pages } = this;
    if (!pages) return undefined;
    const index = clamp(Math.trunc(number), 1, pages.total) - 1;
    const section = pages.prefix.findLastIndex((before, i) => before <= index && this.pagesIn(i)! > 0);
    return section < 0 ? undefined : { section, page: index - pages.prefix[section]! };
  }

  pagesIn(section: number): number | undefined {
    const { pages } = this;
    return pages && (pages.prefix[section + 1] ?? pages.total) - pages.prefix[section]!;
  }

  /** Takes the stored count of the present layout, if there is one. */
  async load(): Promise<boolean> {
    const sameLayout = this._context.generations.sameLayout();
    const { signature } = this._sections.spec;
    const stored = await this._context.pagesCache.load(this._book.key, signature);
    if (!sameLayout() || stored?.prefix.length !== this._book.info.spine.length) return false;
    this._use(stored, signature);
    return true;
  }

  /** Starts again by itself when the layout changes meanwhile. */
  async run(): Promise<void> {
    if (this._isCounting) return;
    this._isCounting = true;
    try {
      for (let isDone = this.pages !== undefined; !isDone && this._isOpen();) {
        isDone = (await this.load()) || (await this._count());
        if (isDone) this._calls.repaint();
      }
    } finally {
      this._isCounting = false;
    }
    if (this.pages) void this._tocPages.request(this.pages);
  }

  /** False when the layout changed. */
  private async _count(): Promise<boolean> {
    const sameLayout = this._context.generations.sameLayout();
    const { signature } = this._sections.spec;
    const prefix: number[] = [];
    let total = 0;
    let isWhole = true;
    for (const { index, linear } of this._book.info.spine) {
      prefix.push(total);
      if (!linear) continue;
      try {
        total +=
          (await this._sections.inspect(index, (laidOut) => {
            this._tocPages.note(laidOut);
            return laidOut.layout.pages.length;
          })) ?? 0;
      } catch {
        // The section can't be read now, perhaps it can the next time: such a count isn't stored.
        isWhole = false;
      }
      if (!sameLayout()) return false;
    }
    const pages = { total, prefix };
    this._use(pages, signature);
    if (isWhole) void this._context.pagesCache.save(this._book.key, signature, pages);
    return true;
  }

  private _use(pages: WholeBookPages, signature: string): void {
    this._pages = pages;
    this._signature = signature;
  }
}
