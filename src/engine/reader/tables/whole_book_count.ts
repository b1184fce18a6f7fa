import { clamp } from '../../../common/clamp.ts';
import type { SpineItem } from '../../book/book_info.ts';
import type { WholeBookPages } from '../caches/whole_book_pages_cache.ts';
import type { EngineContext } from '../context/engine_context.ts';
import type { OpenBook } from '../context/open_book.ts';
import type { SessionCalls } from '../context/session_calls.ts';
import type { PageAddress } from '../place/position.ts';
import type { Sections } from '../place/sections.ts';
import type { TocPages } from './toc_pages.ts';

/** One by one, each short section would wait for a frame of its own. */
const sectionsAtOnce = 4;

/** Numbers the pages through the whole book. Counts them when nothing else is to do, unless they were stored. */
export class WholeBookCount {
  private _pages: WholeBookPages | undefined;
  private _signature: string | undefined;
  /** Perhaps by an earlier version of the app, which broke the pages otherwise. */
  private _isCountedBefore = false;
  /** False when a section couldn't be read. Perhaps it can the next time: such a count isn't stored. */
  private _isWhole = true;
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

  /** From 1. Undefined beyond the last page that was counted. */
  numberOf({ section, page }: PageAddress): number | undefined {
    const { pages } = this;
    if (!pages) return undefined;
    const number = pages.prefix[section]! + page + 1;
    return number <= pages.total ? number : undefined;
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
    return this.pages && pagesIn(this.pages, section);
  }

  /** Takes the stored count of the present layout, if there is one. */
  async load(): Promise<boolean> {
    const sameLayout = this._context.generations.sameLayout();
    const { signature } = this._sections.spec;
    const stored = await this._context.pagesCache.load(this._book.key, signature);
    if (!sameLayout() || stored?.prefix.length !== this._book.info.spine.length) return false;
    if (this._asShown(stored) !== stored) return false;
    this._use(stored, signature, { isCountedBefore: true });
    return true;
  }

  /**
   * Called when another section is laid out to its end. Where the count says otherwise, the pages that show are right:
   * a stored count is dropped and made anew; one that was just made takes them over, as it would come out the same.
   */
  check(): void {
    const { pages } = this;
    const shown = pages && this._asShown(pages);
    if (shown === pages) return;
    this._pages = this._isCountedBefore ? undefined : shown;
    void this._tocPages.request(this._pages);
    this._calls.repaint();
    if (this._pages) this._store();
    else void this.run();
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
    const lengths: number[] = [];
    this._isWhole = true;
    const { spine } = this._book.info;
    for (let at = 0; at < spine.length; at += sectionsAtOnce) {
      const items = spine.slice(at, at + sectionsAtOnce);
      lengths.push(...(await Promise.all(items.map((item) => this._countIn(item)))));
      if (!sameLayout()) return false;
    }
    this._use(this._asShown(countOf(lengths)), signature, { isCountedBefore: false });
    this._store();
    return true;
  }

  private async _countIn({ index, linear }: SpineItem): Promise<number> {
    if (!linear) return 0;
    try {
      const length = await this._sections.inspect(index, (laidOut) => {
        this._tocPages.note(laidOut);
        return laidOut.layout.pages.length;
      });
      return length ?? 0;
    } catch {
      this._isWhole = false;
      return 0;
    }
  }

  private _use(pages: WholeBookPages, signature: string, { isCountedBefore }: { isCountedBefore: boolean }): void {
    this._pages = pages;
    this._signature = signature;
    this._isCountedBefore = isCountedBefore;
  }

  private _store(): void {
    if (this._isWhole) void this._context.pagesCache.save(this._book.key, this._signature!, this._pages!);
  }

  /** The count with the pages of what is laid out; itself where nothing differs. */
  private _asShown(pages: WholeBookPages): WholeBookPages {
    const counted = pages.prefix.map((_, section) => pagesIn(pages, section));
    const shown = counted.map((length, section) => {
      if (!this._book.info.spine[section]!.linear) return 0;
      const layout = this._sections.layout(section);
      return layout?.complete ? layout.pages.length : length;
    });
    return shown.every((length, section) => length === counted[section]) ? pages : countOf(shown);
  }
}

function pagesIn({ prefix, total }: WholeBookPages, section: number): number {
  return (prefix[section + 1] ?? total) - prefix[section]!;
}

function countOf(lengths: readonly number[]): WholeBookPages {
  let total = 0;
  const prefix = lengths.map((length) => (total += length) - length);
  return { total, prefix };
}
