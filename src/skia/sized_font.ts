import type { FontBook } from './font_book.ts';
import { type Alphabet, LetterWidths, alphabets } from './letter_widths.ts';
import { type TextStyle, buildParagraph } from './paragraph_builder.ts';

/** Letters grow evenly with their size, so all are measured in this one. */
const measuredSize = 64;

/** Tells how wide text is in one style. Styles of the same font and size have the same one. */
export class SizedFont {
  private readonly _font: MeasuredFont;
  /** How large its letters are, seen from the measured ones. */
  private readonly _scale: number;

  constructor(font: MeasuredFont, size: number) {
    this._font = font;
    // The library rounds a size before it scales the letters.
    this._scale = font.sampleWidth(size) / font.sampleWidth(measuredSize);
  }

  /**
   * Notes where the letters of a text end on an endless line, in `places` behind the one at `start` where it begins.
   * False when only the library can tell.
   */
  place(text: string, places: Float64Array, start: number): boolean {
    return this._font.widthsFor(text)?.place(text, this._scale, places, start) ?? false;
  }
}

class MeasuredFont {
  readonly sizes = new Map<number, SizedFont>();
  private readonly _fonts: FontBook;
  private readonly _style: TextStyle;
  private readonly _alphabets = new Map<Alphabet, LetterWidths>();

  /** A style of any size. */
  constructor(fonts: FontBook, style: TextStyle) {
    this._fonts = fonts;
    this._style = style;
  }

  sampleWidth(size: number): number {
    return this._measure(size, alphabets[0]!, [alphabets[0]!.sample])[0]!;
  }

  /** Undefined where widths don't add up, as where the letters of two alphabets meet. */
  widthsFor(text: string): LetterWidths | undefined {
    const [alphabet = alphabets[0]!, another] = alphabets.filter(({ letters }) => letters.test(text));
    if (another) return undefined;
    let widths = this._alphabets.get(alphabet);
    if (!widths) {
      widths = new LetterWidths((lines) => this._measure(measuredSize, alphabet, lines), alphabet);
      this._alphabets.set(alphabet, widths);
    }
    return widths.addUp ? widths : undefined;
  }

  private _measure(size: number, { sample }: Alphabet, lines: readonly string[]): readonly number[] {
    const { letterSpacing = 0, wordSpacing = 0 } = this._style;
    const growth = size / this._style.size;
    const style = {
      ...this._style,
      size,
      letterSpacing: letterSpacing * growth,
      wordSpacing: wordSpacing * growth,
    };
    const paragraph = { align: 'start', direction: 'ltr', lineHeight: size, text: style } as const;
    const widths: number[] = [];
    for (let i = 0; i < lines.length; i += linesAtOnce) {
      // Marks are set as the letter before them wants it.
      const text = [sample[0], ...lines.slice(i, i + linesAtOnce)].join('\n');
      const measured = buildParagraph(this._fonts, paragraph, [{ text, style }], 1e5);
      for (const line of measured.getLineMetrics().slice(1)) widths.push(line.width);
      measured.delete();
    }
    return widths;
  }
}

/** Of more lines at once the last ones are measured less exactly. */
const linesAtOnce = 50;

/** What was measured in one font book. */
interface Measured {
  /** How many fonts the book had then. */
  readonly fontCount: number;
  readonly fonts: Map<string, MeasuredFont>;
  /** The same ones, found faster. */
  readonly styles: WeakMap<TextStyle, SizedFont>;
}

const measured = new WeakMap<FontBook, Measured>();
/** More than a book has. */
const maxFonts = 30;

export function sizedFont(fonts: FontBook, style: TextStyle): SizedFont {
  let all = measured.get(fonts);
  // Where a font was missing, other letters stood for its own.
  if (all?.fontCount !== fonts.fontCount || all.fonts.size > maxFonts) {
    measured.set(fonts, (all = { fontCount: fonts.fontCount, fonts: new Map(), styles: new WeakMap() }));
  }
  let found = all.styles.get(style);
  if (found) return found;
  const { families, size, weight = 400, italic = false, letterSpacing = 0, wordSpacing = 0 } = style;
  const name = [weight, italic, letterSpacing / size, wordSpacing / size, ...families].join('|');
  const font = all.fonts.get(name) ?? new MeasuredFont(fonts, style);
  all.fonts.set(name, font);
  found = font.sizes.get(size) ?? new SizedFont(font, size);
  font.sizes.set(size, found);
  all.styles.set(style, found);
  return found;
}

/** For a measurement that begins as a book's first opening does. */
export function forgetLetters(fonts: FontBook): void {
  measured.delete(fonts);
}
