/*
 * Gathers the words, links and linked pictures of page fragments as stops, each with its text, its
 * range in the block and a point to tap. A fragment is split into text fragments, and the text on
 * view in each is cut into runs that are linked or not. A linked run becomes one stop, and any
 * other goes through the segmenting function that the caller passes in. Fragments are worked on
 * concurrently, yet the result keeps their order.
 */
import { type Offset, type Rect, rectCenter, rectContains } from '../../../common/geometry.ts';
import { sum } from '../../../common/sum.ts';
import type { BlockLayout } from '../../layout/block_layout.ts';
import type { PageFragment } from '../../layout/page_layout.ts';
import { ReadingText, type TextRange, trimRange } from '../../text/reading_text.ts';
import type { Segment } from '../../text/text_segmenter.ts';
import { rangeBoxes, type TextFragment, textFragmentsOf, textOfLine } from '../place/text_fragments.ts';
import { picturesOf } from '../place/visible_pictures.ts';

/** A word or a link on view. Its range is one of the block's text; a picture's is empty. */
export interface TextStop extends TextRange {
  readonly block: BlockLayout;
  readonly text: string;
  readonly isLink: boolean;
  /** Its part on the first of its lines. */
  readonly box: Rect;
  /** Where a finger would tap it. */
  readonly point: Offset;
}

type WordsOf = (text: string) => Promise<readonly Segment[]>;

/** All that can be tapped in the fragments, in reading order. */
export async function textStopsOf(fragments: readonly PageFragment[], wordsOf: WordsOf): Promise<TextStop[]> {
  const stops = fragments.flatMap((fragment) => {
    const pictures = linkedPictures(fragment);
    if (fragment.block.box.kind === 'image') return [Promise.resolve(pictures)];
    return textFragmentsOf([fragment]).map(async (text) => {
      const own = pictures.filter(({ block }) => block === text.block);
      // The sort is stable and pictures come first, so a picture at offset 5 stays ahead of a word
      // that starts there.
      return [...own, ...(await wordsAndLinks(text, wordsOf))].sort((a, b) => a.start - b.start);
    });
  });
  return (await Promise.all(stops)).flat();
}

function linkedPictures(fragment: PageFragment): TextStop[] {
  return picturesOf([fragment])
    .filter(({ picture }) => picture.href !== undefined)
    .map(({ block, picture, rect: box }) => {
      const items = block.box.kind === 'paragraph' ? block.box.items : [];
      const at = items.findIndex((item) => item === picture);
      // Only text items count towards offsets: a picture after a text of 5 characters gets the
      // empty range 5 to 5.
      const start = sum(items.slice(0, at).map((item) => (item.kind === 'text' ? item.text.length : 0)));
      const text = block.box.kind === 'image' ? (block.box.alt ?? '') : '';
      return { block, start, end: start, text, isLink: true, box, point: rectCenter(box) };
    });
}

async function wordsAndLinks(fragment: TextFragment, wordsOf: WordsOf): Promise<TextStop[]> {
  const { block, box: paragraph } = fragment;
  const stops: TextStop[] = [];
  for (const { isLink, ...run } of runsOnView(fragment)) {
    // Segments count from the start of this run's text, so they go through `blockRange` before
    // they can serve as offsets in the block.
    const reading = new ReadingText(paragraph, run);
    const link = trimRange(reading.text, { start: 0, end: reading.text.length });
    if (!link) continue;
    const parts = isLink ? [link] : (await wordsOf(reading.text)).filter(({ isWordLike }) => isWordLike);
    for (const part of parts) {
      const { start, end } = reading.blockRange(part);
      const [box] = rangeBoxes(fragment, { start, end });
      if (!box) continue;
      const text = reading.text.slice(part.start, part.end);
      stops.push({ block, start, end, text, isLink, box, point: rectCenter(box) });
    }
  }
  return stops;
}

/** The text on view, cut where links begin and end: a footnote's number sticks to its word. */
function runsOnView(fragment: TextFragment): (TextRange & { readonly isLink: boolean })[] {
  const { block, box, firstLine, lastLine, offset, rect } = fragment;
  // A line that the edge of a flow cuts belongs to the screen that has most of it.
  const lines = block.lines.flatMap(({ baseline, ascent, descent }, i) => {
    // Halfway between the line's top and bottom: with baseline 20, ascent 12 and descent 4 the
    // line spans 8 to 24, and its middle is 16.
    const middle = { x: rect.left, y: offset.y + baseline + (descent - ascent) / 2 };
    return i >= firstLine && i <= lastLine && rectContains(rect, middle) ? [i] : [];
  });
  if (lines.length === 0) return [];
  const from = textOfLine(fragment, lines[0]!).start;
  const to = textOfLine(fragment, lines.at(-1)!).end;

  // Neighbouring items with the same href merge, so a word split by styling reaches the segmenter
  // whole: "wor" and "d" without a link, then a linked "1", give the runs 0 to 4 and 4 to 5.
  const runs: { start: number; end: number; href: string | undefined }[] = [];
  for (const item of box.items) {
    if (item.kind !== 'text') continue;
    const last = runs.at(-1);
    const start = last?.end ?? 0;
    if (last && last.href === item.href) last.end += item.text.length;
    else runs.push({ start, end: start + item.text.length, href: item.href });
  }
  // Runs are clamped to the lines on view. If these hold 10 to 50, a run 5 to 20 becomes 10 to 20,
  // while a run 0 to 8 turns into 10 to 8 and is dropped.
  return runs
    .map(({ start, end, href }) => ({
      start: Math.max(start, from),
      end: Math.min(end, to),
      isLink: href !== undefined,
    }))
    .filter(({ start, end }) => start < end);
}
