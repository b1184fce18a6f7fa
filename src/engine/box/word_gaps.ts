import type { TextDirection } from '../css/computed_style.ts';
import type { ElementStyle } from '../css/element_style.ts';
import { isEmpty, plainText } from '../dom/markup.ts';
import { descendants, type RElement } from '../dom/node_tree.ts';
import { answerLine } from './answer_line.ts';
import { cjk } from './cjk.ts';
import { pictureTags } from './picture.ts';

/**
 * What may part two texts on a line that no white space parts: a blank that the style sheet writes, or room that it
 * leaves. The second text may have a place of its own on the page. The first may be an initial: a letter in a box of its
 * own, first in its paragraph, which begins a word or names an answer to choose.
 */
export type WordGap = 'blank' | 'room' | 'place' | 'initial';

const any = /(?:)/;
/**
 * Signs that stand close to what follows them, and to what is before them. Straight quotation marks may be either; blanks
 * are among them where they are kept.
 */
const opening = /(?:[\s\p{Ps}\p{Pi}\p{Pd}/]|(?<!\S)["'])$/u;
const closing = /^(?:[\s\p{Pe}\p{Pd}’”….,;:!?/。，、：；！？]|["'](?![\p{L}\p{N}])|'s\b)/u;
const character = new RegExp(`^${cjk.source}$`, 'u');

/** The first line that fits tells whether a blank shows. It needs all the gaps that it names. */
const cases: readonly (readonly [before: RegExp, between: readonly WordGap[], next: RegExp, isShown: boolean])[] = [
  // "term" " – meaning"
  [any, ['blank'], any, true],
  // "D’" "Artagnan"
  [/['’]$/, ['initial'], any, false],
  // "A" "At six": after its first letter, no word goes on with a capital letter and small ones.
  [any, ['initial'], /^\p{Lu}\p{Ll}/u, true],
  // "F" "ive", on a page where each piece of a line has its place. But "I" "see".
  [/[^AI]$/, ['initial', 'place'], any, false],
  // "(" "four" ")"
  [opening, [], any, false],
  [any, [], closing, false],
  // "春" "眠": characters that are written into boxes, one by one, are a text like any other.
  [character, [], character, false],
  // "1" "Word", "B" "by bus"
  [any, ['room'], any, true],
  // "O" "nce"
  [any, ['initial'], any, false],
];

export function showsBlank(before: string, between: ReadonlySet<WordGap>, next: string): boolean {
  const fits = ([left, gaps, right]: (typeof cases)[number]) =>
    left.test(before) && gaps.every((gap) => between.has(gap)) && right.test(next);
  return cases.find(fits)![3];
}

interface Sides {
  readonly before: readonly WordGap[];
  readonly after: readonly WordGap[];
}

const noGaps: Sides = { before: [], after: [] };
/** As a share of the text's size. Less room than this parts nothing. */
const blankWidth = 0.25;

/** What the style sheet leaves on the sides of a text. */
export function gapsAround(style: ElementStyle, direction: TextDirection): Sides {
  const { floats, isPlaced, fontSize, width, minWidth } = style;
  const left = style.marginLeft + style.paddingLeft >= fontSize * blankWidth;
  const right = style.marginRight + style.paddingRight >= fontSize * blankWidth;
  const [before, after] = direction === 'rtl' ? [right, left] : [left, right];
  return {
    before: isPlaced ? ['room', 'place'] : floats || before ? ['room'] : [],
    after: floats || after || (width ?? minWidth) ? ['room'] : [],
  };
}

/** The same for an element, which may hold something else than text. */
export function gapsBeside(element: RElement, style: ElementStyle, direction: TextDirection): Sides {
  const gaps = gapsAround(style, direction);
  if (gaps.before.length + gaps.after.length === 0) return noGaps;
  // An empty element leaves its room free; beside the text it has none.
  const isBare = isEmpty(element) && !pictureTags.has(element.tag) && answerLine(element, style) === '';
  if (isBare) return style.floats ? noGaps : gaps;
  // Pictures on the line part words by themselves, and so do lines for an answer.
  return style.floats || plainText(element) !== '' ? gaps : noGaps;
}

/** It names an answer if it is no larger than the text beside it and has a place or room of its own. All of them float. */
export function gapsAfterInitial(style: ElementStyle, direction: TextDirection, isLarge: boolean): readonly WordGap[] {
  const own = gapsAround({ ...style, floats: style.isPlaced }, direction);
  return isLarge ? ['initial'] : ['initial', ...own.after];
}

/** Perhaps with a quotation mark or an apostrophe. */
export function isLetter(element: RElement): boolean {
  let text = '';
  for (const node of descendants(element)) {
    if (node.kind === 'text') text += node.text.trim();
    if (text.length > 6) return false;
  }
  return /^[^\p{L}\p{N}]{0,2}\p{L}\p{M}*['’]?$/u.test(text);
}
