/*
 * Records a single laid-out page as a picture, together with what lies around its text: the marks
 * of its section, the chapter label and the page number. Apart from the small text it keeps
 * nothing of its own between calls, so each painting reads the present colours, geometry and
 * counts. A finished picture doesn't follow later changes; PagePictures holds it, disposes of it
 * and asks for a new one.
 */
import type { Color } from '../../../common/color.ts';
import type { Picture } from '../../../skia/picture.ts';
import type { PageLayout } from '../../layout/page_layout.ts';
import { PagePainter } from '../../paint/page_painter.ts';
import { SmallText } from '../../paint/small_text.ts';
import type { EngineContext } from '../context/engine_context.ts';
import type { OpenBook } from '../context/open_book.ts';
import type { SessionCalls } from '../context/session_calls.ts';
import { firstPlaceOf } from '../place/layout_place.ts';
import type { PageAddress } from '../place/position.ts';
import type { Sections } from '../place/sections.ts';
import type { WholeBookCount } from '../tables/whole_book_count.ts';
import type { MarkedRanges } from './marked_ranges.ts';

/** Paints a page with its chapter above, its number below and the reader's marks. */
export class PagePainting {
  private readonly _smallText: SmallText;

  constructor(
    private readonly _context: EngineContext,
    private readonly _book: OpenBook,
    private readonly _sections: Sections,
    private readonly _marks: MarkedRanges,
    private readonly _count: WholeBookCount,
    calls: SessionCalls,
  ) {
    // A page is painted without its header while the letters are on their way.
    this._smallText = new SmallText(_book.info.language, () => calls.repaint());
  }

  /**
   * Puts the first page of a spread on the right when PagePictures joins two.
   */
  get rtl(): boolean {
    return this._book.info.rtl;
  }

  get pageColor(): Color {
    return this._context.appearance.paintSpec.pageColor;
  }

  paint(address: PageAddress, page: PageLayout): Picture {
    const { paintSpec } = this._context.appearance;
    const marks = this._marks.rangesOf(address.section);
    return this._painter().paint(page, paintSpec, marks, this._footer(address), this._header(address, page));
  }

  /**
   * Asks for the label at the place where the page begins, not for what starts farther down.
   */
  private _header({ section }: PageAddress, { fragments }: PageLayout): string | undefined {
    const model = this._sections.model(section);
    const layout = this._sections.layout(section);
    return model && layout && this._book.contents.labelAt(model, firstPlaceOf(model, layout, fragments));
  }

  /**
   * Empty while the number is unknown. Trailing pages count in the total only: page 12 of 300 with
   * 2 trailing pages reads "12 / 302".
   */
  private _footer(address: PageAddress): string {
    const number = this._count.numberOf(address);
    return number === undefined ? '' : `${number} / ${this._count.pages!.total + this._context.trailingPageCount}`;
  }

  private _painter(): PagePainter {
    const { insets, safeTop, safeBottom } = this._sections.spec;
    // The size is that of one page, even in a spread: a view 1024 wide without side insets gives
    // (1024 - 24) / 2 = 500.
    const geometry = {
      pageSize: this._context.geometry.value.layout.pageSize,
      safeTop,
      safeBottom,
      insetTop: insets.top,
      insetBottom: insets.bottom,
      insetLeft: insets.left,
      insetRight: insets.right,
    };
    return new PagePainter(geometry, this._smallText);
  }
}
