import type { Color } from '../../common/color.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import { appFonts } from '../../skia/app_fonts.ts';
import type { FontBook } from '../../skia/font_book.ts';
import type { FontFile } from '../../skia/font_files.ts';
import { Paragraph } from '../../skia/paragraph.ts';

export interface SmallTextStyle {
  readonly size: number;
  readonly color: Color;
  readonly align: 'left' | 'right' | 'center';
  readonly maxLines: number;
}

export function smallLineHeight(size: number): number {
  return Math.round(size * 1.4);
}

/** The book's text is set in one of them, so its fonts are there already. */
const kinds = [['serif'], ['sans-serif']];
const eastAsian = /[\u3040-\u30ff\u3400-\u9fff]/;

/** Sets the few words on a page that aren't the book's text: headers, footers, what a picture would show. */
export class SmallText {
  readonly fonts: FontBook;
  private readonly _language: string;
  private readonly _onLettersCame: () => void;
  private _fetching = false;

  /** `fonts` are best the book's own, whose language orders them. */
  constructor(fonts: FontBook = appFonts(), language = '', onLettersCame: () => void = () => {}) {
    this.fonts = fonts;
    this._language = language;
    this._onLettersCame = onLettersCame;
  }

  /** Undefined while letters are still being fetched: better no header than boxes. The caller disposes the text. */
  layOut(text: string, style: SmallTextStyle, width: number): Paragraph | undefined {
    const ready = this._readyFonts(text);
    if (!ready) return undefined;
    const families = ready.plan.familiesFor(ready.names, eastAsian.test(text));
    const letters = { families, size: style.size, color: style.color };
    return new Paragraph(
      ready.fonts,
      {
        align: style.align,
        direction: 'ltr',
        lineHeight: smallLineHeight(style.size),
        maxLines: style.maxLines,
        ellipsis: '…',
        text: letters,
      },
      [{ text, style: letters }],
      width,
    );
  }

  /** Where none are there, the best ones are fetched. */
  private _readyFonts(text: string) {
    let wanted: readonly FontFile[] | undefined;
    // A book with fonts of its own may lack even numbers, which the app always has.
    for (const fonts of [this.fonts, appFonts()]) {
      for (const names of kinds) {
        const plan = fonts.planLabel(text, this._language, names);
        const missing = fonts.missingOf(plan);
        if (missing.length === 0) return { fonts, names, plan };
        wanted ??= missing;
      }
    }
    void this._fetch(wanted!);
    return undefined;
  }

  private async _fetch(files: readonly FontFile[]): Promise<void> {
    if (this._fetching) return;
    this._fetching = true;
    try {
      await this.fonts.load(files);
      this._onLettersCame();
    } catch (error) {
      debugLog(`The header lacks its letters: ${describeError(error)}`);
    } finally {
      this._fetching = false;
    }
  }
}
