import type { FontBook } from './font_book.ts';
import { type ParagraphPiece, type ParagraphStyle, type TextStyle, buildParagraph } from './paragraph_builder.ts';

/** Of alphabets whose lines end at blanks only. */
const letter = '[\\p{Script=Latin}\\p{Script=Greek}\\p{Script=Cyrillic}\\p{M}\\p{N}]';
const letters = `${letter}+(?:['’.,:&]${letter}+)*`;
const opening = '[“‘"\'(\\[«¿¡]*';
/** An ellipsis may stand off its word by a narrow space that joins both. */
const closing = '(?:[.,;:!?…"”’\'\\])»]|\\u2060\\u202f\\u2060)*';
const whole = new RegExp(`^(?:${opening}${letters}${closing}|[—–])$`, 'u');
/** Words joined by hyphens, which end a line, or by dashes, which end or start one. */
const compound = new RegExp(`^${opening}${letters}(?:(?:-(?=\\p{L})|\\u2060?—)${letters})+${closing}$`, 'u');
const lineEnd = /(?<=[-—])|(?<!\u2060)(?=—)/gu;

/** Words are measured a line each, so none may break it. */
export function hasBreaks(text: string): boolean {
  return /[\n\v\f\r\u0085\u2028\u2029]/.test(text);
}

/** Whether a line can end only before and after the word. */
export function isWhole(word: string): boolean {
  return whole.test(word);
}

/** Offsets within the word where a line can end. Undefined for a word that other rules may know more about. */
function lineEndsIn(word: string): readonly number[] | undefined {
  if (isWhole(word)) return [];
  return compound.test(word) ? Array.from(word.matchAll(lineEnd), ({ index }) => index) : undefined;
}

/** Its widths are in the `unit` of a style, and so the same in every size. */
interface MeasuredWord {
  readonly width: number;
  /** Where a line can end in it, and how wide the word is up to there. Undefined when that isn't known. */
  readonly lineEnds: readonly { readonly offset: number; readonly width: number }[] | undefined;
}

/** Letters that fonts like to move. */
const sample = 'A T V W Y L P F f r t v w y k “ ” , . - ‘ ’ A';

/** As many as long novels have different words. */
const maxWords = 80_000;

/** Remembers how wide words are in one style. */
export class WordWidths {
  /** Of a blank between two words. */
  readonly space: number;
  /** False in fonts that draw some letters nearer to a blank. */
  readonly addUp: boolean;
  /** In pixels: the width of a sample, as the library rounds a size before it scales the letters. */
  readonly unit: number;
  private readonly _measure: (texts: readonly string[]) => readonly number[];
  private readonly _words: Map<string, MeasuredWord>;
  private readonly _noted = new Set<string>();

  /** `words` are shared with the style's other sizes. */
  constructor(measure: (texts: readonly string[]) => readonly number[], words: Map<string, MeasuredWord>) {
    this._measure = measure;
    this._words = words;
    const [apart, together, all, ...each] = measure(['n n', 'nn', sample, ...sample.split(' ')]);
    this.space = apart! - together!;
    this.unit = all!;
    const added = each.reduce((sum, width) => sum + this.space + width, -this.space);
    this.addUp = this.unit > 0 && Math.abs(this.unit - added) < 0.01;
  }

  /** Notes the words of a text that are new. */
  note(text: string): void {
    if (hasBreaks(text)) return;
    for (const word of text.split(' ')) if (word !== '' && !this._words.has(word)) this._noted.add(word);
  }

  /** Measures all noted words at once: one by one they would take five times as long. */
  learn(): void {
    if (this._noted.size === 0) return;
    if (this._words.size > maxWords) this._words.clear();
    const found = Array.from(this._noted, (word) => ({ word, ends: lineEndsIn(word) }));
    this._noted.clear();
    const texts = found.flatMap(({ word, ends = [] }) => [word, ...ends.map((end) => word.slice(0, end))]);
    const widths = this._measure(texts).values();
    const next = () => widths.next().value! / this.unit;
    for (const { word, ends } of found) {
      this._words.set(word, { width: next(), lineEnds: ends?.map((offset) => ({ offset, width: next() })) });
    }
  }

  get(word: string): MeasuredWord {
    let known = this._words.get(word);
    if (!known) {
      this._noted.add(word);
      this.learn();
      known = this._words.get(word)!;
    }
    return known;
  }
}

/** The widths in all styles of one font book. */
interface StyleWidths {
  readonly byName: Map<string, WordWidths>;
  /** The same ones, found faster. */
  readonly byStyle: WeakMap<TextStyle, WordWidths>;
  /** Letters grow evenly with their size: a new size measures no word again. */
  readonly wordsByShape: Map<string, Map<string, MeasuredWord>>;
}

const byFonts = new WeakMap<FontBook, StyleWidths>();
/** More than a book has in one font size. */
const maxStyles = 30;

/** The widths in a style. Undefined where a word's width depends on its neighbours. */
export function wordWidths(fonts: FontBook, style: TextStyle): WordWidths | undefined {
  let all = byFonts.get(fonts);
  if (!all || all.byName.size > maxStyles) {
    byFonts.set(fonts, (all = { byName: new Map(), byStyle: new WeakMap(), wordsByShape: new Map() }));
  }
  const found = all.byStyle.get(style);
  if (found) return found.addUp ? found : undefined;
  const { families, size, weight, italic, letterSpacing = 0, wordSpacing = 0 } = style;
  const shape = [weight, italic, letterSpacing / size, wordSpacing / size, ...families].join('|');
  const name = `${size}|${shape}`;
  const words = all.wordsByShape.get(shape) ?? new Map<string, MeasuredWord>();
  const widths = all.byName.get(name) ?? new WordWidths((texts) => measureLines(fonts, style, texts), words);
  all.wordsByShape.set(shape, words);
  all.byName.set(name, widths);
  all.byStyle.set(style, widths);
  return widths.addUp ? widths : undefined;
}

/** For a measurement that begins as a book's first opening does. */
export function forgetWords(fonts: FontBook): void {
  byFonts.delete(fonts);
}

/** Measures the words of many texts at once, which takes a fraction of the time that each would need. */
export function learnWords(fonts: FontBook, pieces: readonly ParagraphPiece[]): void {
  const styles = new Set<WordWidths>();
  for (const piece of pieces) {
    if (!('text' in piece)) continue;
    const widths = wordWidths(fonts, piece.style);
    if (!widths) continue;
    widths.note(piece.text);
    styles.add(widths);
  }
  for (const widths of styles) widths.learn();
}

function measureLines(fonts: FontBook, style: TextStyle, texts: readonly string[]): readonly number[] {
  const paragraph: ParagraphStyle = { align: 'start', direction: 'ltr', lineHeight: style.size, text: style };
  const measured = buildParagraph(fonts, paragraph, [{ text: texts.join('\n'), style }], 1e5);
  const widths = measured.getLineMetrics().map((line) => line.width);
  measured.delete();
  return widths;
}
