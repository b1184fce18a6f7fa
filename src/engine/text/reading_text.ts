import type { ParagraphBox } from '../box/boxes.ts';
import { isNoteMark, isOnlyNoteMarks } from './note_marks.ts';
import type { Segment } from './text_segmenter.ts';

/** Offsets into a text; the end is not part of it. */
export interface TextRange {
  readonly start: number;
  readonly end: number;
}

const longestSentence = 4000;
/** Soft hyphens and the signs that only order text of two directions. */
const invisible = /[\u00ad\u2066-\u2069]/;
/** A blank that is marked up with a mark still parts the words around it. */
const markCharacter = /\S/;
/** Letters printed as one, such as "ﬁ": no dictionary has them. */
const joinedLetters = /[\ufb00-\ufb06]/;
/** Marks belong to the letter they stand on. */
const letter = '[\\p{L}\\p{N}\\p{M}]';
const wordCharacter = new RegExp(letter, 'u');
const part = `${letter}+(?:['’]${letter}+)*`;
const hyphenated = new RegExp(`(?<!${letter})${part}(?:['’]?[-\u2010\u2011]${part})+`, 'gu');

/**
 * A paragraph's text as it is read: a line break or picture is a blank between words; what can't be seen is left out,
 * and so are the marks of notes; "ﬁ" is two letters. Ranges lead back to the block's own text, which lacks the blanks
 * and has the rest.
 */
export class ReadingText {
  readonly text: string;
  /** Where each character lies in the block's text. The blanks have no length there. */
  private readonly _starts: readonly number[];
  private readonly _ends: readonly number[];

  /** `within` is the range of the block's text to read. If `wanted` holds nothing but marks of notes, they are read. */
  constructor({ items }: ParagraphBox, within: TextRange = { start: 0, end: Infinity }, wanted = within) {
    const readsMarks = isOnlyNoteMarks(items, wanted);
    const starts: number[] = [];
    const ends: number[] = [];
    let text = '';
    let offset = 0;
    for (const [at, item] of items.entries()) {
      if (offset > within.end) break;
      if (item.kind !== 'text') {
        if (offset < within.start) continue;
        text += ' ';
        starts.push(offset);
        ends.push(offset);
        continue;
      }
      const first = Math.max(0, within.start - offset);
      const end = Math.min(item.text.length, within.end - offset);
      const left = first < end && !readsMarks && isNoteMark(items, at) ? markCharacter : invisible;
      for (let i = first; i < end; i++) {
        const character = item.text[i]!;
        if (left.test(character)) continue;
        const letters = joinedLetters.test(character) ? character.normalize('NFKC') : character;
        text += letters;
        for (let n = letters.length; n > 0; n--) {
          starts.push(offset + i);
          ends.push(offset + i + 1);
        }
      }
      offset += item.text.length;
    }
    this.text = text;
    this._starts = starts;
    this._ends = ends;
  }

  /** A range of the block's text with as much on either side as a sentence may take: some books are one paragraph. */
  static around(paragraph: ParagraphBox, range: TextRange): ReadingText {
    const within = { start: range.start - longestSentence, end: range.end + longestSentence };
    return new ReadingText(paragraph, within, range);
  }

  /** The first character at or after an offset of the block's text. */
  indexOf(blockOffset: number): number {
    const index = this._ends.findIndex((end) => end > blockOffset);
    return index < 0 ? this.text.length : index;
  }

  /** What is read of a range of the block's text. */
  slice(block: TextRange): string {
    const end = this._starts.findIndex((start) => start >= block.end);
    return this.text.slice(this.indexOf(block.start), end < 0 ? undefined : end);
  }

  /** A range of this text, not empty, as a range of the block's text. */
  blockRange({ start, end }: TextRange): TextRange {
    return { start: this._starts[start]!, end: this._ends[end - 1]! };
  }
}

/** The range without white space at its ends; undefined when nothing is left. */
export function trimRange(text: string, { start, end }: TextRange): TextRange | undefined {
  const part = text.slice(start, end);
  const trimmed = part.trim().length;
  const from = start + part.length - part.trimStart().length;
  return trimmed > 0 ? { start: from, end: from + trimmed } : undefined;
}

/** The segment that holds the position, else the last one that starts before it. */
export function segmentAt(segments: readonly Segment[], position: number): Segment | undefined {
  return (
    segments.find(({ start, end }) => start <= position && position < end) ??
    segments.findLast(({ start }) => start <= position)
  );
}

/** The word at a position; on a blank or a mark after a word, that word. */
export function wordAt(text: string, words: readonly Segment[], position: number): TextRange | undefined {
  let word = segmentAt(words, position);
  if (word && !word.isWordLike) word = words.findLast((each) => each.isWordLike && each.end <= word!.start);
  if (!word) return undefined;
  const characters = Array.from(text.slice(word.start, word.end));
  const first = characters.findIndex((each) => wordCharacter.test(each));
  const last = characters.findLastIndex((each) => wordCharacter.test(each));
  if (first < 0) return undefined;
  const start = word.start + characters.slice(0, first).join('').length;
  return { start, end: start + characters.slice(first, last + 1).join('').length };
}

/** The word with all that hyphens join to it: "merry-go-round". Undefined when none do. */
export function hyphenatedAround(text: string, word: TextRange): TextRange | undefined {
  for (const { 0: whole, index: start } of text.matchAll(hyphenated)) {
    if (start > word.start) break;
    if (start + whole.length >= word.end) return { start, end: start + whole.length };
  }
  return undefined;
}
