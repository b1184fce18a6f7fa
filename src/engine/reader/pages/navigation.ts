import { ResourceResolver } from '../../book/resource_resolver.ts';
import type { SectionModel } from '../../book/section_model.ts';
import { Cfi } from '../../cfi/cfi.ts';
import { placeAtFraction, placeOfFragment, type ReadingPlace } from '../../cfi/reading_place.ts';
import { isExternal, splitHref } from '../../dom/links.ts';
import type { EngineContext } from '../context/engine_context.ts';
import type { OpenBook } from '../context/open_book.ts';
import type { SessionCalls } from '../context/session_calls.ts';
import { sectionAtFraction } from '../place/book_fraction.ts';
import type { Position } from '../place/position.ts';
import type { Sections } from '../place/sections.ts';
import type { WholeBookCount } from '../tables/whole_book_count.ts';

/** Jumps to places of the book. The newest jump wins; one that was overtaken answers false and moves nothing. */
export class Navigation {
  constructor(
    private readonly _context: EngineContext,
    private readonly _book: OpenBook,
    private readonly _sections: Sections,
    private readonly _position: Position,
    private readonly _count: WholeBookCount,
    private readonly _calls: SessionCalls,
  ) {}

  /** The section's first page. Fails when it can't be read. */
  async goToSection(section: number): Promise<boolean> {
    if (!this._book.info.spine[section]) return false;
    return this._jump(section, () => this._layOutPage(section, 0));
  }

  async goToFraction(fraction: number): Promise<boolean> {
    const target = sectionAtFraction(this._book.info, fraction);
    return this._goTo(target.section, (model) => placeAtFraction(model, target.fraction));
  }

  /** With `keep` the place itself is told as the reader's, not the start of its page. */
  async goToCfi(text: string, { keep = false } = {}): Promise<boolean> {
    const cfi = Cfi.tryParse(text);
    const section = cfi && this.sectionOf(cfi);
    if (section === undefined) return false;
    return this._goTo(section, (model) => this._sections.placeOf(model, cfi!), keep);
  }

  /** A link as the hit tester gives it: seen from the archive's root. One without a fragment means the chapter's top. */
  async goToHref(href: string): Promise<boolean> {
    if (href === '' || isExternal(href)) return false;
    const { path, fragment } = splitHref(href);
    const section = this.sectionAt(path);
    if (section === undefined) return false;
    const placeIn = (model: SectionModel) => (fragment ? placeOfFragment(model, fragment) : undefined);
    // A chapter may begin in the middle of a page: whoever went there is in it, not in the one at the page's top.
    return this._goTo(section, placeIn, true);
  }

  /** Counted from 1 through the whole book. False until the pages are counted. */
  async goToBookPage(number: number): Promise<boolean> {
    const section = this._count.addressOf(number)?.section;
    if (section === undefined) return false;
    return this._jump(section, async () => {
      // Asked again in each layout.
      const address = this._count.addressOf(number);
      return address && this._layOutPage(address.section, address.page);
    }).catch(() => false);
  }

  /** The section that a position names: by its id when the number leads elsewhere. */
  sectionOf({ spineIndex, spineIdref }: Cfi): number | undefined {
    const { spine } = this._book.info;
    const byNumber = spine[spineIndex];
    if (spineIdref === undefined || byNumber?.idref === spineIdref) return byNumber?.index;
    return (spine.find(({ idref }) => idref === spineIdref) ?? byNumber)?.index;
  }

  /** The section at an archive path, or at a path seen from the present section. */
  sectionAt(path: string): number | undefined {
    const { spine } = this._book.info;
    const at = (wanted: string) => spine.find(({ href }) => href === wanted)?.index;
    return at(path) ?? at(ResourceResolver.resolve(spine[this._position.section]!.href, path));
  }

  /** Lays out what shows at a place. Answers the step that goes there; it takes no time. */
  async layOutPlace(section: number, place: ReadingPlace, { keep = false } = {}): Promise<() => void> {
    await this._sections.layOutPlace(section, place);
    return () => this._position.showPlace(section, place, { keep });
  }

  /** The top of the section when there is no such place. */
  private _goTo(
    section: number,
    placeIn: (model: SectionModel) => ReadingPlace | undefined,
    keep = false,
  ): Promise<boolean> {
    return this._jump(section, async () => {
      const place = placeIn(await this._sections.loadModel(section));
      return place ? this.layOutPlace(section, place, { keep }) : this._layOutPage(section, 0);
    }).catch(() => false);
  }

  private async _layOutPage(section: number, page: number): Promise<(() => void) | undefined> {
    const { layout } = await this._sections.layOutPage(section, page);
    return page < layout.pages.length ? () => this._position.showPage({ section, page }) : undefined;
  }

  /** Fails when the section can't be read, after telling of it. A new layout on the way is no reason to stay. */
  private async _jump(section: number, prepare: () => Promise<(() => void) | undefined>): Promise<boolean> {
    const { generations, ready } = this._context;
    generations.jumpStarted();
    if (ready.value) this._context.pagesChanged();
    const isNewest = generations.sameJump();
    let show: (() => void) | undefined;
    let sameLayout: () => boolean;
    do {
      sameLayout = generations.sameLayout();
      try {
        show = await prepare();
      } catch (error) {
        if (!isNewest()) return false;
        this._sections.reportUnreadable(section, section);
        throw error;
      }
      if (!isNewest()) return false;
    } while (!sameLayout());
    if (!show) return false;
    show();
    this._calls.arrived();
    return true;
  }
}
