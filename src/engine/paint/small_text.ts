import type { Color } from '../../common/color.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import { appFonts } from '../../skia/app_fonts.ts';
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
  private readonly _fonts = appFonts();
  private readonly _language: string;
  private readonly _onLettersCame: () => void;
  private _fetching = false;

  /** The language orders the fonts. */
  constructor(language = '', onLettersCame: () => void = () => {}) {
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
      this._fonts,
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
    for (const names of kinds) {
      const plan = this._fonts.planLabel(text, this._language, names);
      const missing = this._fonts.missingOf(plan);
      if (missing.length === 0) return { names, plan };
      wanted ??= missing;
    }
    void this._fetch(wanted!);
    return undefined;
  }

  private async _fetch(files: readonly FontFile[]): Promise<void> {
    if (this._fetching) return;
    this._fetching = true;
    try {
      await this._fonts.load(files);
      this._onLettersCame();
    } catch (error) {
      debugLog(`The header lacks its letters: ${describeError(error)}`);
    } finally {
      this._fetching = false;
    }
  }
}
