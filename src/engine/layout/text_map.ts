import type { InlineText } from '../box/boxes.ts';
import type { RText } from '../dom/node_tree.ts';

/*
 * The same place has several numbers, all in UTF-16 units. They are plain numbers to the compiler;
 * the names tell which one a function takes.
 */

/** In the laid-out paragraph, with indents, pictures and line breaks, one unit each. */
export type ParaOffset = number;
/** In the block's text: its runs joined, before any text transform. */
export type BlockOffset = number;
/** In the raw text of a node of the book. */
export type RawOffset = number;

/** A stretch of the paragraph. Without a run it is one generated character. */
export interface TextMapSpan {
  readonly start: ParaOffset;
  readonly length: number;
  readonly item: InlineText | undefined;
  /**
   * Only where a transform changed the run's length ("ß" is "SS" in capitals):
   * for each character of the span, and for its end, the offset in the run's text.
   */
  readonly runOffsets?: readonly number[] | undefined;
}

type TextSpan = TextMapSpan & { readonly item: InlineText };

export interface RawPosition {
  readonly node: RText;
  readonly offset: RawOffset;
}

/** Tells for one paragraph which text of the book each of its characters comes from. */
export class TextMap {
  static readonly empty = new TextMap([]);

  readonly spans: readonly TextMapSpan[];
  /** Of the paragraph. */
  readonly length: number;
  /** Of the block's text. */
  readonly sourceLength: number;

  constructor(spans: readonly TextMapSpan[]) {
    this.spans = spans;
    const last = spans.at(-1);
    this.length = last ? last.start + last.length : 0;
    this.sourceLength = spans.reduce((sum, span) => sum + (span.item?.text.length ?? 0), 0);
  }

  /** Whether anything but blanks stands at the offset or after it. */
  hasTextAfter(offset: ParaOffset): boolean {
    return this.spans.some((span) => {
      const from = Math.max(span.start, offset);
      return isWithin(span, from) && /\S/.test(span.item?.text.slice(toRun(span, from)) ?? '');
    });
  }

  /** Past the block's text: the paragraph's end. */
  blockToPara(offset: BlockOffset): ParaOffset {
    if (offset < 0) return 0;
    let passed = 0;
    for (const span of this.spans) {
      if (!isText(span)) continue;
      const { length } = span.item.text;
      if (offset < passed + length) return fromRun(span, offset - passed);
      passed += length;
    }
    return this.length;
  }

  /** Undefined in generated text. */
  paraToBlock(offset: ParaOffset): BlockOffset | undefined {
    if (offset === this.length) return this.sourceLength;
    let passed = 0;
    for (const span of this.spans) {
      if (isWithin(span, offset)) return isText(span) ? passed + toRun(span, offset) : undefined;
      passed += span.item?.text.length ?? 0;
    }
    return undefined;
  }

  /** Undefined in generated text, but for a list marker, which stands before its node's text. */
  paraToRaw(offset: ParaOffset): RawPosition | undefined {
    const span = offset === this.length ? this.spans.at(-1) : this.spans.find((each) => isWithin(each, offset));
    if (!span || !isText(span)) return undefined;
    const { node, rawStart, rawOffsets } = span.item;
    if (rawStart < 0) return { node, offset: 0 };
    const local = toRun(span, offset);
    return { node, offset: Math.min(rawOffsets ? rawOffsets[local]! : rawStart + local, node.text.length) };
  }

  /** Between two runs: the later one's start. What the paragraph doesn't show maps to its end. */
  paraFromRaw(node: RText, offset: RawOffset): ParaOffset {
    let end: ParaOffset | undefined;
    for (const span of this.spans) {
      if (!isText(span) || span.item.node !== node || span.item.rawStart < 0) continue;
      const { rawStart, rawOffsets, text } = span.item;
      const first = rawOffsets ? rawOffsets[0]! : rawStart;
      const last = rawOffsets ? rawOffsets[text.length]! : rawStart + text.length;
      if (offset >= first && offset < last) {
        return fromRun(span, rawOffsets ? lastIndexAtMost(rawOffsets, offset) : offset - rawStart);
      }
      if (offset === last) end = span.start + span.length;
    }
    return end ?? this.length;
  }
}

function isText(span: TextMapSpan): span is TextSpan {
  return span.item !== undefined;
}

function isWithin({ start, length }: TextMapSpan, offset: ParaOffset): boolean {
  return offset >= start && offset < start + length;
}

/** The offset in the run's text, before any transform. */
export function toRun({ start, runOffsets }: TextMapSpan, offset: ParaOffset): number {
  return runOffsets ? runOffsets[offset - start]! : offset - start;
}

function fromRun({ start, runOffsets }: TextSpan, local: number): ParaOffset {
  return start + (runOffsets ? runOffsets.findIndex((each) => each >= local) : local);
}

function lastIndexAtMost(ascending: readonly number[], value: number): number {
  let index = 0;
  while (index + 1 < ascending.length && ascending[index + 1]! <= value) index++;
  return index;
}
