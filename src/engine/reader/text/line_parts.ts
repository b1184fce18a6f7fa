import { boundingRect, type Rect } from '../../../common/geometry.ts';
import type { TextDirection } from '../../css/computed_style.ts';
import type { BlockLayout } from '../../layout/block_layout.ts';
import type { TextRange } from '../../text/reading_text.ts';
import { rangeBoxes, type TextFragment, textOfLine } from '../place/text_fragments.ts';

/** What a selection takes of one line. */
export interface LinePart extends Rect {
  readonly direction: TextDirection;
}

/** A place that a selection can begin or end at. */
export interface TextPlace {
  readonly block: BlockLayout;
  readonly offset: number;
  /** The letter that it belongs to: where two directions meet, the letters on its sides lie apart. */
  readonly letter: number;
}

/** Where a range of the block's text shows in this fragment, line by line. */
export function linePartsOf(fragment: TextFragment, range: TextRange): LinePart[] {
  const { block, firstLine, lastLine } = fragment;
  const parts: LinePart[] = [];
  for (let i = firstLine; i <= lastLine; i++) {
    const line = textOfLine(fragment, i);
    const part = { start: Math.max(range.start, line.start), end: Math.min(range.end, line.end) };
    const rect = boundingRect(rangeBoxes(fragment, part));
    if (rect) parts.push({ ...rect, direction: directionOf(block, part) ?? block.paragraph!.direction });
  }
  return parts;
}

/**
 * The ends of a selection from one place to another. On a line of both directions, the words that run against it are
 * selected whole with what stands beside them: some of them would leave a gap, and jump in and out under a finger.
 */
export function endsBetween(first: TextPlace, last: TextPlace): readonly [start: TextPlace, end: TextPlace] {
  const between = { start: Math.min(first.letter, last.letter), end: Math.max(first.letter, last.letter) + 1 };
  const runsOneWay = first.block === last.block && directionOf(first.block, between) !== undefined;
  const start = (runsOneWay ? undefined : wordsAgainstLine(first)?.start) ?? first.offset;
  const end = (runsOneWay ? undefined : wordsAgainstLine(last)?.end) ?? last.offset;
  return [
    { block: first.block, offset: start, letter: start },
    { block: last.block, offset: end, letter: end - 1 },
  ];
}

function wordsAgainstLine({ block, letter }: TextPlace): TextRange | undefined {
  const { paragraph, textMap } = block;
  if (!paragraph) return undefined;
  const line = textOfLine({ block }, paragraph.lineAt(textMap.blockToPara(letter)));
  const runsAlong = (at: number) => directionOf(block, { start: at, end: at + 1 }) === paragraph.direction;
  if (runsAlong(letter) || directionOf(block, line)) return undefined;
  let [start, end] = [letter, letter + 1];
  while (start > line.start && !runsAlong(start - 1)) start--;
  while (end < line.end && !runsAlong(end)) end++;
  return { start, end };
}

function directionOf({ paragraph, textMap }: BlockLayout, { start, end }: TextRange): TextDirection | undefined {
  return paragraph?.directionOf(textMap.blockToPara(start), textMap.blockToPara(end - 1) + 1);
}
