import { clamp } from '../../../common/clamp.ts';
import { type Offset, type Rect, rectContains } from '../../../common/geometry.ts';
import { resolveSelectionLanguage } from '../../../common/selection_language.ts';
import type { SectionModel } from '../../book/section_model.ts';
import type { Linked } from '../../box/boxes.ts';
import type { CfiMapper } from '../../cfi/cfi_mapper.ts';
import { pointInLeaf } from '../../cfi/position_in_doc.ts';
import type { LeafBlock } from '../../dom/section_text.ts';
import type { BlockLayout } from '../../layout/block_layout.ts';
import type { PageFragment } from '../../layout/page_layout.ts';
import {
  hyphenatedAround,
  ReadingText,
  segmentAt,
  type TextRange,
  trimRange,
  wordAt,
} from '../../text/reading_text.ts';
import type { Segment, TextSegmenter } from '../../text/text_segmenter.ts';
import type { HitGranularity, IsOneWord } from '../context/hit_message.ts';
import type { ReadingTextRange } from '../context/reading_text_range.ts';
import { overlaps, rangeBoxes, type TextFragment, textFragmentsOf, textOfLine } from '../place/text_fragments.ts';
import { picturesOf } from '../place/visible_pictures.ts';
import { copiedText } from './copied_text.ts';
import { type LinePart, linePartsOf, type TextPlace } from './line_parts.ts';
import { bodyLanguage, contextOf, markedLanguage } from './passage_language.ts';
import { type TextStop, textStopsOf } from './text_stops.ts';

/** A finger is not exact: so far outside a letter still counts as on it. */
const touchTolerance = 4;
/** Footnote marks are small. */
const linkTolerance = 12;
/** A mark that is a picture leaves the letters beside it their other half. */
const pictureTolerance = 8;

export interface HitResult {
  readonly granularity: HitGranularity;
  readonly text: string;
  /** Of a word, its sentence; of a sentence, the one before it. */
  readonly context: string | undefined;
  /** The range of the text. */
  readonly cfi: string | undefined;
  /** The letter under the finger. */
  readonly rect: Rect;
  /** All that shows of the text. */
  readonly boxes: readonly Rect[];
  readonly block: BlockLayout;
  /** Offsets in the block's text. */
  readonly start: number;
  readonly end: number;
  readonly href: string | undefined;
  readonly range: ReadingTextRange | undefined;
  readonly language: string | undefined;
}

export interface LinkHit {
  /** Seen from the archive's root. */
  readonly href: string;
  readonly isFootnote: boolean;
}

export interface ReaderSelection {
  /** Paragraphs and the lines of verse are parted by a line feed. */
  readonly text: string;
  /** Undefined for a selection over two sections. */
  readonly cfi: string | undefined;
  /** Line by line. */
  readonly rects: readonly LinePart[];
  readonly ranges: readonly ReadingTextRange[];
  readonly language: string | undefined;
}

/** The section that a block on view belongs to. */
export interface VisibleSection {
  readonly model: SectionModel;
  readonly mapper: CfiMapper;
  /** Turns a link of the section into one seen from the archive's root. */
  resolveHref(href: string): string;
}

interface HitTesterOptions {
  readonly fragments: readonly PageFragment[];
  readonly segmenter: TextSegmenter;
  readonly bookLanguage: string;
  /** A spread can show two sections. */
  sectionOf(block: BlockLayout): VisibleSection | undefined;
  /** Whether a link, seen from the archive's root, leads to a section. */
  isInBook(href: string): boolean;
  /** False once the fragments may be gone. */
  readonly stillShows: () => boolean;
}

/** A place in the text on view. */
interface TextSpot {
  readonly fragment: TextFragment;
  /** Where a caret would stand, as an offset in the block's text. */
  readonly caret: number;
  /** The letter at the point, or the one nearest to it. */
  readonly character: number;
}

/** What a granularity gives at a place, in the paragraph's reading text. */
interface Passage {
  readonly range: TextRange;
  readonly context: string | undefined;
}

/** Answers which text lies where, for what is on view at one moment. */
export class HitTester {
  private readonly _options: HitTesterOptions;
  private readonly _fragments: readonly TextFragment[];

  constructor(options: HitTesterOptions) {
    this._options = options;
    this._fragments = textFragmentsOf(options.fragments);
  }

  /** Without `isOneWord`, hyphens part words. */
  async hit(point: Offset, granularity: HitGranularity, isOneWord?: IsOneWord): Promise<HitResult | undefined> {
    const spot = this._locate(point);
    if (!spot) return undefined;
    const { fragment, character } = spot;
    const { block } = fragment;
    const box = rangeBoxes(fragment, { start: character, end: character + 1 }).find((each) =>
      rectContains(grow(each, touchTolerance), point),
    );
    if (!box && granularity !== 'paragraph') return undefined;
    const near = granularity === 'paragraph' ? textOfFragment(fragment) : { start: character, end: character };
    const reading = ReadingText.around(fragment.box, near);
    const { segmenter, bookLanguage, stillShows } = this._options;
    const sentences = await segmenter.sentences(reading.text, bookLanguage);
    const words = granularity === 'word' ? await segmenter.words(reading.text, bookLanguage) : [];
    // A block that was given up has no lines any more.
    if (!stillShows()) return undefined;
    const passage = passageAt(fragment, reading, reading.indexOf(character), granularity, { sentences, words });
    if (!passage) return undefined;
    const resultOf = (range: TextRange): HitResult => {
      const { start, end } = reading.blockRange(range);
      const text = reading.text.slice(range.start, range.end);
      return {
        granularity,
        // "z. B." and "z.B." are one word to dictionaries and to the reader's own list.
        text: granularity === 'word' ? text.replace(/\.\s/g, '.') : text,
        context: passage.context,
        cfi: this._rangeCfi(block, start, block, end),
        rect: box ?? { left: point.x, top: point.y, right: point.x, bottom: point.y },
        boxes: this._boxesOf(block, { start, end }),
        block,
        start,
        end,
        href: this._linkOf(fragment, character)?.href,
        range: this.rangeFor(block, start, end),
        language: this.languageForRange(block, start, end),
      };
    };
    const whole = isOneWord && granularity === 'word' && hyphenatedAround(reading.text, passage.range);
    if (!whole) return resultOf(passage.range);
    const joined = resultOf(whole);
    // Books also print hyphens that no keyboard types.
    const word = { ...joined, text: joined.text.replace(/[\u2010\u2011]/g, '-') };
    const found = (await isOneWord(word)) ? word : resultOf(passage.range);
    return stillShows() ? found : undefined;
  }

  linkAt(point: Offset): LinkHit | undefined {
    return this._pictureLinkAt(point, 0) ?? this._textLinkAt(point) ?? this._pictureLinkAt(point, pictureTolerance);
  }

  /** The words and links, for who has no finger to point at them. */
  stops(): Promise<TextStop[]> {
    const { fragments, segmenter, bookLanguage } = this._options;
    return textStopsOf(fragments, (text) => segmenter.words(text, bookLanguage));
  }

  /** The nearest place in the text, for dragging the end of a selection. */
  selectionPoint(point: Offset): TextPlace | undefined {
    const spot = this._locate(point);
    return spot && { block: spot.fragment.block, offset: spot.caret, letter: spot.character };
  }

  selectionFromHit({ block, start, end }: HitResult): ReaderSelection | undefined {
    return this.selectionBetween(block, start, block, end);
  }

  /** The text between two places, whichever comes first. */
  selectionBetween(
    blockA: BlockLayout,
    offsetA: number,
    blockB: BlockLayout,
    offsetB: number,
  ): ReaderSelection | undefined {
    const blocks = [...new Set(this._fragments.map(({ block }) => block))];
    const a = { index: blocks.indexOf(blockA), offset: offsetA };
    const b = { index: blocks.indexOf(blockB), offset: offsetB };
    const inOrder = a.index < b.index || (a.index === b.index && a.offset <= b.offset);
    const [first, last] = inOrder ? [a, b] : [b, a];
    if (first.index < 0) return undefined;

    const parts = blocks.slice(first.index, last.index + 1).flatMap((block, i) => {
      const start = i === 0 ? first.offset : 0;
      const end = first.index + i === last.index ? last.offset : block.textMap.sourceLength;
      return start < end && block.box.kind === 'paragraph' ? [{ block, box: block.box, range: { start, end } }] : [];
    });
    const rects = parts.flatMap(({ block, range }) =>
      this._fragmentsOf(block).flatMap((fragment) => linePartsOf(fragment, range)),
    );
    if (rects.length === 0) return undefined;

    const readings = parts.map(({ box, range }) => {
      const reading = ReadingText.around(box, range);
      return { text: copiedText(box, reading, range), context: contextOf(reading, range) };
    });
    const text = readings.map((reading) => reading.text).join('\n');
    return {
      text,
      cfi: this._rangeCfi(blocks[first.index]!, first.offset, blocks[last.index]!, last.offset),
      rects,
      ranges: parts.flatMap(({ block, range }) => this.rangeFor(block, range.start, range.end) ?? []),
      language: resolveSelectionLanguage(
        this._options.bookLanguage,
        onlyMember(parts.map(({ block }) => this._defaultLanguage(block))),
        text,
        {
          context: readings.map((reading) => reading.context).join('\n'),
          localLanguage: onlyMember(parts.map(({ box, range }) => markedLanguage(box, range))),
        },
      ),
    };
  }

  /** The text that can be read now; the halves of a paragraph over both pages of a spread are one range. */
  get visibleTextRanges(): readonly ReadingTextRange[] {
    const ranges: ReadingTextRange[] = [];
    for (const fragment of this._fragments) {
      const { block, offset, rect } = fragment;
      for (const [i, { baseline, ascent, descent }] of block.lines.entries()) {
        const top = offset.y + baseline - ascent;
        const bottom = offset.y + baseline + descent;
        const shows = i >= fragment.firstLine && i <= fragment.lastLine && overlaps({ ...rect, top, bottom }, rect);
        const line = shows ? textOfLine(fragment, i) : undefined;
        const range = line && this.rangeFor(block, line.start, line.end);
        const last = ranges.at(-1);
        if (range && last?.block === range.block && last.end >= range.start) {
          ranges[ranges.length - 1] = { ...last, end: Math.max(last.end, range.end) };
        } else if (range) {
          ranges.push(range);
        }
      }
    }
    return ranges;
  }

  rangeFor(block: BlockLayout, start: number, end: number): ReadingTextRange | undefined {
    const first = start < end ? this._cfiAt(block, 0) : undefined;
    return first === undefined ? undefined : { block: first, start, end };
  }

  languageForRange(block: BlockLayout, start: number, end: number): string | undefined {
    if (block.box.kind !== 'paragraph') return undefined;
    const range = { start, end };
    const reading = ReadingText.around(block.box, range);
    return resolveSelectionLanguage(this._options.bookLanguage, this._defaultLanguage(block), reading.slice(range), {
      context: contextOf(reading, range),
      localLanguage: markedLanguage(block.box, range),
    });
  }

  private _locate(point: Offset): TextSpot | undefined {
    const fragment = this._fragments.find(({ rect }) => rectContains(grow(rect, touchTolerance), point));
    if (!fragment?.block.paragraph || fragment.block.textMap.sourceLength === 0) return undefined;
    const { block, offset, rect } = fragment;
    // Beside a page's first or last line, the nearest one may stand on another page.
    const y = clamp(point.y, rect.top, rect.bottom - 1);
    const place = block.paragraph!.placeAt(point.x - offset.x, y - offset.y);
    const caret = blockOffsetAt(block, place.caret);
    const character = block.textMap.paraToBlock(place.character) ?? caret;
    return { fragment, caret, character: Math.min(character, block.textMap.sourceLength - 1) };
  }

  private _boxesOf(block: BlockLayout, range: TextRange): Rect[] {
    return this._fragmentsOf(block).flatMap((fragment) => rangeBoxes(fragment, range));
  }

  private _fragmentsOf(block: BlockLayout): TextFragment[] {
    return this._fragments.filter((fragment) => fragment.block === block);
  }

  private _textLinkAt(point: Offset): LinkHit | undefined {
    const spot = this._locate(point);
    if (!spot) return undefined;
    const { fragment, caret, character } = spot;
    // A finger beside a small mark means the mark.
    for (const at of new Set([character, caret, caret - 1])) {
      const link = this._linkOf(fragment, at);
      const boxes = link ? rangeBoxes(fragment, { start: at, end: at + 1 }) : [];
      if (boxes.some((box) => rectContains(grow(box, linkTolerance), point))) return link;
    }
    return undefined;
  }

  private _pictureLinkAt(point: Offset, tolerance: number): LinkHit | undefined {
    for (const { block, picture, rect } of picturesOf(this._options.fragments)) {
      const link = rectContains(grow(rect, tolerance), point) ? this._linkFrom(block, picture) : undefined;
      // A picture may fill the page. Were it to swallow taps for a link that leads nowhere, no bars would come.
      if (link && this._options.isInBook(link.href)) return link;
    }
    return undefined;
  }

  private _linkFrom(block: BlockLayout, { href, isFootnoteRef }: Linked): LinkHit | undefined {
    if (href === undefined) return undefined;
    return { href: this._options.sectionOf(block)?.resolveHref(href) ?? href, isFootnote: isFootnoteRef };
  }

  private _linkOf({ block, box }: TextFragment, character: number): LinkHit | undefined {
    let end = 0;
    for (const item of box.items) {
      if (item.kind !== 'text') continue;
      end += item.text.length;
      if (character >= 0 && character < end) return this._linkFrom(block, item);
    }
    return undefined;
  }

  private _defaultLanguage(block: BlockLayout): string | undefined {
    const ofBody = block.box.kind === 'paragraph' ? bodyLanguage(block.box) : undefined;
    return ofBody ?? this._options.sectionOf(block)?.model.language;
  }

  private _cfiAt(block: BlockLayout, offset: number): string | undefined {
    const section = this._options.sectionOf(block);
    const leaf = section && leafOf(section, block);
    if (!leaf) return undefined;
    const point = pointInLeaf(leaf, offset);
    return section.mapper.fromPoint(point.node, point.offset);
  }

  private _rangeCfi(first: BlockLayout, start: number, last: BlockLayout, end: number): string | undefined {
    const section = this._options.sectionOf(first);
    if (!section || section.mapper !== this._options.sectionOf(last)?.mapper) return undefined;
    const firstLeaf = leafOf(section, first);
    const lastLeaf = leafOf(section, last);
    if (!firstLeaf || !lastLeaf) return undefined;
    const from = pointInLeaf(firstLeaf, start);
    const to = pointInLeaf(lastLeaf, end, 'end');
    return section.mapper.fromRange(from.node, from.offset, to.node, to.offset);
  }
}

function passageAt(
  fragment: TextFragment,
  reading: ReadingText,
  position: number,
  granularity: HitGranularity,
  { sentences, words }: Record<'sentences' | 'words', readonly Segment[]>,
): Passage | undefined {
  const { text } = reading;
  if (granularity === 'paragraph') {
    const range = paragraphOnView(fragment, reading, sentences);
    return range && { range, context: undefined };
  }
  const sentence = segmentAt(sentences, position);
  if (granularity === 'sentence') {
    const range = sentence && trimRange(text, sentence);
    const before = sentence && sentences[sentences.indexOf(sentence) - 1];
    return range && { range, context: before && textOf(text, before) };
  }
  const range = wordAt(text, words, position);
  return range && { range, context: sentence && textOf(text, sentence) };
}

/** Only the sentences that show, each whole; all of a paragraph that is on view from its first line to its last. */
function paragraphOnView(
  fragment: TextFragment,
  reading: ReadingText,
  sentences: readonly TextRange[],
): TextRange | undefined {
  const { text } = reading;
  const whole = trimRange(text, { start: 0, end: text.length });
  const { firstLine, lastLine, block } = fragment;
  if (firstLine === 0 && lastLine >= block.lines.length - 1) return whole;
  const onView = textOfFragment(fragment);
  const start = reading.indexOf(onView.start);
  const end = reading.indexOf(onView.end);
  const shown = sentences.filter((sentence) => sentence.end > start && sentence.start < end);
  return (shown.length > 0 && trimRange(text, { start: shown[0]!.start, end: shown.at(-1)!.end })) || whole;
}

function textOfFragment(fragment: TextFragment): TextRange {
  return { start: textOfLine(fragment, fragment.firstLine).start, end: textOfLine(fragment, fragment.lastLine).end };
}

function leafOf({ model }: VisibleSection, { box }: BlockLayout): LeafBlock | undefined {
  const leaf = box.leaf === undefined ? undefined : model.text.leaves[box.leaf];
  return leaf && leaf.runs.length > 0 ? leaf : undefined;
}

/** A caret in what the book doesn't have, such as an indent, stands before it. */
function blockOffsetAt({ textMap }: BlockLayout, position: number): number {
  for (let at = Math.min(position, textMap.length); at >= 0; at--) {
    const offset = textMap.paraToBlock(at);
    if (offset !== undefined) return offset;
  }
  return 0;
}

function textOf(text: string, range: TextRange): string | undefined {
  return text.slice(range.start, range.end).trim() || undefined;
}

function onlyMember<T>(members: readonly T[]): T | undefined {
  return new Set(members).size === 1 ? members[0] : undefined;
}

function grow(rect: Rect, by: number): Rect {
  return { left: rect.left - by, top: rect.top - by, right: rect.right + by, bottom: rect.bottom + by };
}
