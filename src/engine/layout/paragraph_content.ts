import type { Size } from '../../common/geometry.ts';
import type { ParagraphPiece, TextStyle } from '../../skia/paragraph_builder.ts';
import type { InlineImage, InlineText, ParagraphBox } from '../box/boxes.ts';
import type { TextStyleSpec } from '../css/computed_style.ts';
import { scriptScale } from '../css/element_style.ts';
import type { PaintSpec } from './paint_spec.ts';
import type { SectionFonts } from './section_fonts.ts';
import type { TextMapSpan } from './text_map.ts';
import { transformText } from './text_transform.ts';

/** How far small letters stand off the baseline, as a share of the text's size around them. */
const superscriptRaise = 0.35;
const subscriptDrop = 0.2;

const pictureCharacter = '\ufffc';
const wordJoiner = '\u2060';
/** The library ends lines at such a space even where it stands between word joiners; at the narrow one it doesn't. */
const joinedSpace = /(?<=\u2060)[\u2000-\u200a](?=\u2060)/g;
const narrowJoiningSpace = '\u202f';

/** Four letters of the code font, as a share of its size. */
const tabWidth = 2.4;

/** From one Latin letter to another without East Asian text between. */
const latinPhrase =
  /[\p{Script=Latin}\p{Nd}](?:[^\u3000-\u30ff\u3400-\u9fff\uff00-\uff60]*[\p{Script=Latin}\p{Nd}])?/gu;

export interface ParagraphContent {
  readonly pieces: readonly ParagraphPiece[];
  readonly spans: readonly TextMapSpan[];
}

/** What paragraphs of one kind share. */
export interface ParagraphLook {
  readonly isEastAsian: boolean;
  /** What the book's sizes are multiplied with. */
  readonly scale: number;
  readonly largest: number;
  readonly base: TextStyle;
  /** Filled as runs need them, by the book's style. */
  readonly styles: Map<TextStyleSpec, TextStyle>;
}

export interface ContentOptions {
  readonly fonts: SectionFonts;
  readonly paint: PaintSpec;
  readonly look: ParagraphLook;
  /** Width of the first line's indent; 0 for none. */
  readonly indent: number;
  /** The reader decides where paragraphs are indented, so blanks that do it in the text go. */
  readonly dropsLeadingBlanks: boolean;
  readonly imageSize: (image: InlineImage) => Size;
}

/** Turns a paragraph's items into what is set, and notes where each character comes from. */
export function paragraphContent(box: ParagraphBox, options: ContentOptions): ParagraphContent {
  const pieces: ParagraphPiece[] = [];
  const spans: TextMapSpan[] = [];
  let length = 0;
  /** The end of what stands before on the line. */
  let before = '';
  const addGenerated = (piece: ParagraphPiece) => {
    pieces.push(piece);
    spans.push({ start: length++, length: 1, item: undefined });
  };

  if (options.indent > 0) addGenerated({ width: options.indent, height: 1, kind: 'gap' });
  for (const item of box.items) {
    if (item.kind === 'image') {
      addGenerated({ ...options.imageSize(item), kind: 'picture' });
      before = pictureCharacter;
    } else if (item.kind === 'break') {
      addGenerated({ text: '\n', style: options.look.base });
      before = '';
    } else {
      const { text: cased, offsets } = transformText(item.text, item.style.transform, before);
      const text = cased.includes(wordJoiner) ? cased.replace(joinedSpace, narrowJoiningSpace) : cased;
      const style = textStyle(box, item, options);
      if (text.includes('\t')) {
        pieces.push(...withTabs(text, style));
      } else if (options.look.isEastAsian) {
        const blank = item === box.items[0] && options.dropsLeadingBlanks ? 0 : style.size;
        const blanks = before === '' ? /^\u3000*/.exec(text)![0].length : 0;
        // Justified lines lose the blanks they start with, gaps stay.
        for (let i = 0; i < blanks; i++) pieces.push({ width: blank, height: 1, kind: 'gap' });
        const latinFamilies = () => options.fonts.families(box, item, false);
        pieces.push(...withLatinPhrases(text.slice(blanks), style, latinFamilies));
      } else {
        pieces.push({ text, style });
      }
      spans.push({ start: length, length: text.length, item, runOffsets: offsets });
      length += text.length;
      before = (before + item.text).slice(-2);
    }
  }
  return { pieces, spans };
}

/** Only code still has tabs here. The library would draw one blank for each. */
function withTabs(text: string, style: TextStyle): ParagraphPiece[] {
  const tab = { width: tabWidth * style.size, height: 1, kind: 'gap' } as const;
  return text.split('\t').flatMap((part, i) => [...(i > 0 ? [tab] : []), ...(part ? [{ text: part, style }] : [])]);
}

/** Quotes and dashes within a Latin phrase are Latin, those around it East Asian. */
function withLatinPhrases(text: string, style: TextStyle, families: () => readonly string[]): ParagraphPiece[] {
  const pieces: ParagraphPiece[] = [];
  let end = 0;
  for (const { 0: phrase, index } of text.matchAll(latinPhrase)) {
    if (!/[\u00b7\u2010-\u203b]/.test(phrase)) continue;
    if (index > end) pieces.push({ text: text.slice(end, index), style });
    pieces.push({ text: phrase, style: { ...style, families: families() } });
    end = index + phrase.length;
  }
  if (end < text.length) pieces.push({ text: text.slice(end), style });
  return pieces;
}

function textStyle(box: ParagraphBox, run: InlineText, options: ContentOptions): TextStyle {
  const { styles } = options.look;
  let style = styles.get(run.style);
  if (!style) styles.set(run.style, (style = newTextStyle(box, run, options)));
  return style;
}

function newTextStyle(box: ParagraphBox, run: InlineText, { fonts, paint, look }: ContentOptions): TextStyle {
  const { isEastAsian, scale, largest } = look;
  const { style } = run;
  const size = Math.min(style.fontSize * scale, largest);
  const raise = { none: 0, super: superscriptRaise, sub: -subscriptDrop }[style.script];
  return {
    families: fonts.families(box, run, isEastAsian),
    size,
    color: style.isLink ? paint.accentColor : paint.textColor,
    weight: style.fontWeight,
    italic: style.italic,
    ...style.decoration,
    letterSpacing: style.letterSpacing * scale,
    wordSpacing: style.wordSpacing * scale,
    raise: (raise * size) / scriptScale,
    isEastAsian,
  };
}
