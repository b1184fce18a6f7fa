import type { Color } from '../../common/color.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import type { FontBook } from '../../skia/font_book.ts';
import { Paragraph } from '../../skia/paragraph.ts';

export interface SmallTextStyle {
  readonly size: number;
  readonly color: Color;
  readonly align: 'left' | 'right' | 'center';
  readonly maxLines: number;
}

/** The book's text is set in one of them, so its fonts are there already. */
const kinds = [['serif'], ['sans-serif']];
const eastAsian = /[\u3040-\u30ff\u3400-\u9fff]/;

/** Sets the few words on a page that aren't the book's text: headers, footers, what a picture would show. */
export class SmallText {
  private readonly _fonts: FontBook;
  private readonly _language: string;

  constructor(fonts: FontBook, language: string) {
    this._fonts = fonts;
    this._language = language;
  }

  /** Undefined while letters are still being fetched: better no header than boxes. The caller disposes the text. */
  layOut(text: string, style: SmallTextStyle, width: number): Paragraph | undefined {
    const plans = kinds.map((names) => {
      const plan = this._fonts.planLabel(text, this._language, names);
      return { names, plan, missing: this._fonts.missingOf(plan) };
    });
    const ready = plans.find(({ missing }) => missing.length === 0);
    if (!ready) {
      this._fonts.load(plans[0]!.missing).catch((error: unknown) => debugLog(`No header yet: ${describeError(error)}`));
      return undefined;
    }
    const families = ready.plan.familiesFor(ready.names, eastAsian.test(text));
    const letters = { families, size: style.size, color: style.color };
    return new Paragraph(
      this._fonts,
      {
        align: style.align,
        direction: 'ltr',
        lineHeight: Math.round(style.size * 1.4),
        maxLines: style.maxLines,
        ellipsis: '…',
        text: letters,
      },
      [{ text, style: letters }],
      width,
    );
  }
}
