import type { SectionModel } from '../../book/section_model.ts';
import { Cfi } from '../../cfi/cfi.ts';
import type { ReadingPlace } from '../../cfi/reading_place.ts';
import type { SectionLayout } from '../../layout/section_layout.ts';
import { ReadingText } from '../../text/reading_text.ts';
import type { OpenBook } from '../context/open_book.ts';
import type { Navigation } from '../pages/navigation.ts';
import { pageOfPlace } from '../place/layout_place.ts';
import type { Sections } from '../place/sections.ts';
import type { WholeBookCount } from '../tables/whole_book_count.ts';
import type { VisibleText } from './visible_text.ts';

/** More than a label takes, whatever the script. */
const snippetLength = 400;

export interface BookmarkDescription {
  /** Through the whole book, from 1; undefined until the pages are counted. */
  readonly page: number | undefined;
  readonly tocId: number | undefined;
}

/** Says where in the book a saved position lies. */
export class BookmarkLocator {
  constructor(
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
    const describe = (model: SectionModel, layout?: SectionLayout) => {
      const place = this._sections.placeOf(model, cfi!);
      const page = layout && this._count.numberOf({ section, page: pageOfPlace(model, layout, place) });
      return { page, tocId: this._book.contents.entryAt(model, place)?.id };
    };
    try {
      // Its page has no number before the pages are counted, nor outside the reading order.
      const hasNumber = this._count.pages !== undefined && this._sections.isRead(section);
      if (!hasNumber) return describe(await this._sections.peekModel(section));
      return await this._sections.inspect(section, ({ model, layout }) => describe(model, layout));
    } catch {
      return undefined;
    }
  }

  isVisible(text: string): boolean {
    const found = this._find(text);
    return found !== undefined && this._text.shows(found.model.index, found.place);
  }

  /** The first text on view from a position on, as far as its paragraph goes. */
  snippet(text: string): string | undefined {
    const found = this._find(text);
    if (!found) return undefined;
    const { model, place } = found;
    for (const { index: leaf, paragraph } of model.text.leaves.slice(place.leaf)) {
      const offset = leaf === place.leaf ? place.offset : 0;
      const range = { start: offset, end: offset + snippetLength };
      const snippet = ReadingText.around(paragraph, range).slice(range).trim();
      if (snippet !== '') return this._text.shows(model.index, { leaf, offset }) ? snippet : undefined;
    }
    return undefined;
  }

  /** Only in sections that are at hand. */
  private _find(text: string): { readonly model: SectionModel; readonly place: ReadingPlace } | undefined {
    const cfi = Cfi.tryParse(text);
    const section = cfi && this._navigation.sectionOf(cfi);
    const model = section === undefined ? undefined : this._sections.model(section);
    return model && { model, place: this._sections.placeOf(model, cfi!) };
  }
}
