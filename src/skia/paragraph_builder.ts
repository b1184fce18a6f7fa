import type { Paragraph as SkiaParagraph, ParagraphBuilder, TextStyle as SkiaTextStyle } from 'canvaskit-wasm';
import type { Color } from '../common/color.ts';
import type { FontBook } from './font_book.ts';
import { skia, skiaColor, withPaint } from './skia.ts';

export interface TextStyle {
  /** In order of preference. Only families of the font book count, there is no other fallback. */
  readonly families: readonly string[];
  readonly size: number;
  readonly color: Color;
  /** 100 to 900; 400 when not given. */
  readonly weight?: number;
  readonly italic?: boolean;
  readonly underline?: boolean;
  readonly overline?: boolean;
  readonly lineThrough?: boolean;
  readonly letterSpacing?: number;
  readonly wordSpacing?: number;
  /** How far above the baseline the letters are drawn. Lines, boxes and offsets don't move. */
  readonly raise?: number;
  /** Chinese and Japanese punctuation closes up where two marks meet; justified lines widen between all characters. */
  readonly isEastAsian?: boolean;
}

/** An empty place that counts as one character; a picture stands on the line's bottom, a gap on the baseline. */
export interface PlacePiece {
  readonly width: number;
  readonly height: number;
  readonly kind: 'gap' | 'picture';
}

export type ParagraphPiece = { readonly text: string; readonly style: TextStyle } | PlacePiece;

export interface ParagraphStyle {
  readonly align: 'start' | 'end' | 'left' | 'right' | 'center' | 'justify';
  readonly direction: 'ltr' | 'rtl';
  /** In whole pixels: the library rounds every line. */
  readonly lineHeight: number;
  /** Lines with a higher picture grow; else every line has the line height. */
  readonly linesGrow?: boolean;
  readonly maxLines?: number;
  /** Ends a text that was cut at `maxLines`. */
  readonly ellipsis?: string;
  /** Its first family and size place the baseline. */
  readonly text: TextStyle;
}

/** In UTF-16 units, as the library counts them. */
export function lengthOf(pieces: readonly ParagraphPiece[]): number {
  return pieces.reduce((sum, piece) => sum + ('text' in piece ? piece.text.length : 1), 0);
}

/** Builds the library's own paragraph and breaks it into lines. */
export function buildParagraph(
  fonts: FontBook,
  style: ParagraphStyle,
  pieces: readonly ParagraphPiece[],
  width: number,
): SkiaParagraph {
  const ck = skia();
  const builder = fonts.builderFor(
    style,
    (last) => isSameParagraph(last, style),
    (wanted, collection) => ck.ParagraphBuilder.MakeFromFontCollection(paragraphStyle(wanted), collection),
  );
  for (const piece of pieces) {
    if (!('text' in piece)) {
      const isGap = piece.kind === 'gap';
      const place = isGap ? ck.PlaceholderAlignment.Baseline : ck.PlaceholderAlignment.Bottom;
      builder.addPlaceholder(piece.width, piece.height, place, ck.TextBaseline.Alphabetic, piece.height);
    } else if (isSame(piece.style, style.text) && !piece.style.raise) {
      builder.addText(piece.text);
    } else {
      pushStyle(builder, piece.style, style);
      builder.addText(piece.text);
      builder.pop();
    }
  }
  const paragraph = builder.build();
  fonts.noteText(lengthOf(pieces));
  paragraph.layout(width);
  return paragraph;
}

/** Most text is set like its paragraph, and every change of style costs time. */
function isSame(a: TextStyle, b: TextStyle): boolean {
  return (
    a === b ||
    (a.families === b.families &&
      a.size === b.size &&
      a.color === b.color &&
      (a.weight ?? 400) === (b.weight ?? 400) &&
      !a.italic === !b.italic &&
      !a.underline === !b.underline &&
      !a.overline === !b.overline &&
      !a.lineThrough === !b.lineThrough &&
      (a.letterSpacing ?? 0) === (b.letterSpacing ?? 0) &&
      (a.wordSpacing ?? 0) === (b.wordSpacing ?? 0) &&
      !a.isEastAsian === !b.isEastAsian)
  );
}

function isSameParagraph(a: ParagraphStyle, b: ParagraphStyle): boolean {
  return (
    a.align === b.align &&
    a.direction === b.direction &&
    a.lineHeight === b.lineHeight &&
    !a.linesGrow === !b.linesGrow &&
    a.maxLines === b.maxLines &&
    a.ellipsis === b.ellipsis &&
    isSame(a.text, b.text)
  );
}

function paragraphStyle(style: ParagraphStyle) {
  const ck = skia();
  const aligns = {
    start: ck.TextAlign.Start,
    end: ck.TextAlign.End,
    left: ck.TextAlign.Left,
    right: ck.TextAlign.Right,
    center: ck.TextAlign.Center,
    justify: ck.TextAlign.Justify,
  };
  const { families, size } = style.text;
  return new ck.ParagraphStyle({
    textAlign: aligns[style.align],
    textDirection: style.direction === 'rtl' ? ck.TextDirection.RTL : ck.TextDirection.LTR,
    textStyle: skiaTextStyle(style.text, style),
    strutStyle: {
      strutEnabled: true,
      forceStrutHeight: !style.linesGrow,
      fontFamilies: families as string[],
      fontSize: size,
      heightMultiplier: style.lineHeight / size,
      halfLeading: true,
    },
    ...(style.maxLines === undefined ? {} : { maxLines: style.maxLines }),
    ...(style.ellipsis === undefined ? {} : { ellipsis: style.ellipsis }),
    replaceTabCharacters: true,
    applyRoundingHack: false,
  });
}

function skiaTextStyle(style: TextStyle, paragraph: ParagraphStyle): SkiaTextStyle {
  const ck = skia();
  const decoration =
    (style.underline ? ck.UnderlineDecoration : 0) |
    (style.overline ? ck.OverlineDecoration : 0) |
    (style.lineThrough ? ck.LineThroughDecoration : 0);
  return new ck.TextStyle({
    fontFamilies: style.families as string[],
    fontSize: style.size,
    color: skiaColor(style.color),
    fontStyle: {
      weight: { value: style.weight ?? 400 },
      slant: style.italic ? ck.FontSlant.Italic : ck.FontSlant.Upright,
    },
    ...(decoration ? { decoration, decorationColor: skiaColor(style.color) } : {}),
    ...(style.letterSpacing ? { letterSpacing: style.letterSpacing } : {}),
    ...(style.wordSpacing ? { wordSpacing: style.wordSpacing } : {}),
    ...(style.isEastAsian ? { fontFeatures: [{ name: 'chws', value: 1 }] } : {}),
    // Where lines may grow, letters must ask for less than the strut, or larger fallback fonts would push them.
    ...(paragraph.linesGrow ? { heightMultiplier: 1, halfLeading: true } : {}),
  });
}

function pushStyle(builder: ParagraphBuilder, style: TextStyle, paragraph: ParagraphStyle): void {
  const textStyle = skiaTextStyle(style, paragraph);
  if (!style.raise) {
    builder.pushStyle(textStyle);
    return;
  }
  // The library has no baseline shift. A paint that moves what it draws leaves the run in its text.
  const ck = skia();
  const shift = ck.ImageFilter.MakeOffset(0, -style.raise, null);
  withPaint(style.color, (letters) => {
    letters.setImageFilter(shift);
    withPaint(0, (background) => builder.pushPaintStyle(textStyle, letters, background));
  });
  shift.delete();
}
