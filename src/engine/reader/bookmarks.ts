/*
 * Turns the text of a saved position into a page of the whole book and an entry of the contents,
 * and tells whether that position is on the screen. Both questions parse the text, let the
 * navigation name the section and resolve the position against that section's model. The
 * description may wait for the model and for a laid-out section, so its result counts only if the
 * layout stayed the same; the visibility check answers at once from a model already at hand.
 */
import type { TocEntry } from '../book/book_info.ts';
import { Cfi } from '../cfi/cfi.ts';
import type { SectionModel } from '../worker/section_model.ts';
import type { EngineContext } from './engine_context.ts';
import { pageOfPlace } from './layout_place.ts';
import { elementOfFragment, splitHref } from './links.ts';
import type { Navigation } from './navigation.ts';
import type { OpenBook } from './open_book.ts';
import { placeOfPoint, placeOfTarget, type ReadingPlace } from './reading_place.ts';
import type { Sections } from './sections.ts';
import type { VisibleText } from './visible_text.ts';
import type { WholeBookCount } from './whole_book_count.ts';

export interface BookmarkDescription {
  /** Through the whole book, from 1; undefined until the pages are counted. */
  readonly page: number | undefined;
  /**
   * Undefined when no entry starts at or before the position.
   */
  readonly tocId: number | undefined;
}

/** Says where in the book a saved position lies. */
export class Bookmarks {
  constructor(
    private readonly _context: EngineContext,
    private readonly _book: OpenBook,
    private readonly _sections: Sections,
    private readonly _navigation: Navigation,
    private readonly _count: WholeBookCount,
    private readonly _text: VisibleText,
  ) {}

  /** Undefined for what is no position of this book, or when the layout changed meanwhile. */
  async describe(text: string): Promise<BookmarkDescription | undefined> {
    const cfi = Cfi.tryParse(text);
    const section = cfi && this._navigation.sectionOf(cfi);
    if (section === undefined) return undefined;
    // Taken before the first wait, so that a change during either of the two waits below is
    // noticed.
    const sameLayout = this._context.generations.sameLayout();
    // A place is resolved against the very model it is used with, as the inspected layout brings
    // its own.
    const placeIn = (model: SectionModel) => placeOfPoint(model, this._sections.mapper(model).resolve(cfi!));
    try {
      const model = await this._sections.peekModel(section);
      const tocId = this._chapterAt(model, placeIn(model));
      // Without the whole-book count a page within the section could not become a page of the
      // book, so the section is not laid out for it.
      const isCounted = this._count.pages !== undefined && this._sections.isRead(section);
      const local = isCounted
        ? await this._sections.inspect(section, (laidOut) => {
            return pageOfPlace(laidOut.model, laidOut.layout, placeIn(laidOut.model));
          })
        : undefined;
      if (!sameLayout()) return undefined;
      return { page: local === undefined ? undefined : this._count.numberOf({ section, page: local }), tocId };
    } catch {
      return undefined;
    }
  }

  isVisible(text: string): boolean {
    const cfi = Cfi.tryParse(text);
    const section = cfi && this._navigation.sectionOf(cfi);
    const model = section === undefined ? undefined : this._sections.model(section);
    if (!model) return false;
    return this._text.shows(model.index, placeOfPoint(model, this._sections.mapper(model).resolve(cfi!)));
  }

  /** The last entry at or before the place; of several at one place the deepest. */
  private _chapterAt(model: SectionModel, place: ReadingPlace): number | undefined {
    const { entries, sections } = this._book.contents;
    let chosen: { readonly entry: TocEntry; readonly at: readonly number[] } | undefined;
    for (const [i, entry] of entries.entries()) {
      const section = sections[i]!;
      if (section < 0 || section > model.index) continue;
      // Entries of an earlier section all count as starting at its top, so no fragment is looked
      // up in a model other than this one. They tie, and depth decides between them.
      const start = section === model.index ? startOf(model, entry) : { leaf: 0, offset: 0 };
      if (!start || (section === model.index && compare([start.leaf, start.offset], [place.leaf, place.offset]) > 0)) {
        continue;
      }
      const at = [section, start.leaf, start.offset];
      const order = chosen ? compare(at, chosen.at) : 1;
      // With ">=" the later of two equally deep entries wins a tie: depths 0, 1, 1 at one place
      // choose the third.
      if (order > 0 || (order === 0 && entry.depth >= chosen!.entry.depth)) chosen = { entry, at };
    }
    return chosen?.entry.id;
  }
}

/** Undefined when the entry names something that the section doesn't have. */
function startOf(model: SectionModel, { href }: TocEntry): ReadingPlace | undefined {
  const { fragment } = splitHref(href);
  if (!fragment) return { leaf: 0, offset: 0 };
  const element = elementOfFragment(model.document, fragment);
  // A fragment that is not found gives undefined, and the caller then passes over the entry
  // instead of placing it at the section's top.
  return element && placeOfTarget(model, element);
}

/**
 * Orders by the first number that differs: [2, 5, 0] against [2, 3, 9] gives 5 - 3 = 2, so the
 * first lies later. Both lists need the same length.
 */
function compare(a: readonly number[], b: readonly number[]): number {
  const differs = a.findIndex((each, i) => each !== b[i]);
  return differs < 0 ? 0 : a[differs]! - b[differs]!;
}
