import { groupBy } from '../../common/group_by.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { asWholeNumber, objectsOf, textForm } from '../../common/json_values.ts';
import type { ReadingTextRange } from '../../engine/reader/context/reading_text_range.ts';

type Ranges = readonly ReadingTextRange[];

/** Which text was on the screen, and which was translated. */
export interface ReadText {
  readonly readRanges: Ranges;
  readonly translationRanges: Ranges;
}

export const noText: ReadText = { readRanges: [], translationRanges: [] };

export function joinTexts(texts: readonly Partial<ReadText>[]): ReadText {
  return {
    readRanges: texts.flatMap(({ readRanges: ranges = [] }) => ranges),
    translationRanges: texts.flatMap(({ translationRanges: ranges = [] }) => ranges),
  };
}

export function isValidRange({ block, start, end }: ReadingTextRange): boolean {
  return block !== '' && start >= 0 && start < end;
}

/**
 * The same text in as few ranges as possible: by paragraph, in the order in which each first came, from its beginning
 * to its end. Nothing is in it twice.
 */
export function unionReadingRanges(ranges: Ranges): Ranges {
  const union: { block: string; start: number; end: number }[] = [];
  for (const [block, ofBlock] of byBlock(ranges)) {
    let last: (typeof union)[0] | undefined;
    for (const { start, end } of ofBlock.toSorted((a, b) => a.start - b.start)) {
      if (last && start <= last.end) last.end = Math.max(last.end, end);
      else union.push((last = { block, start, end }));
    }
  }
  return union;
}

export function intersectReadingRanges(a: Ranges, b: Ranges): Ranges {
  const others = byBlock(b);
  const common = unionReadingRanges(a.filter(({ block }) => others.has(block))).flatMap(({ block, start, end }) =>
    others
      .get(block)!
      .filter((other) => start < other.end && other.start < end)
      .map((other) => ({ block, start: Math.max(start, other.start), end: Math.min(end, other.end) })),
  );
  return unionReadingRanges(common);
}

/** Only translated text that was also on the screen counts. */
export function countTranslated({ readRanges, translationRanges }: ReadText): number {
  return rangeLength(intersectReadingRanges(readRanges, translationRanges));
}

export function rangeLength(ranges: Ranges): number {
  return ranges.reduce((sum, { start, end }) => sum + end - start, 0);
}

export function readStoredText(json: JsonObject): ReadText {
  return { readRanges: readRanges(json['read_ranges']), translationRanges: readRanges(json['translation_ranges']) };
}

/** Reads a stored list; an absent one is empty. */
function readRanges(value: unknown): Ranges {
  if (value != null && !Array.isArray(value)) throw new TypeError('A list of text ranges was expected.');
  return unionReadingRanges(
    objectsOf(value).map(({ block, start, end }) => ({
      block: textForm(block),
      start: asWholeNumber(start),
      end: asWholeNumber(end),
    })),
  );
}

function byBlock(ranges: Ranges): ReadonlyMap<string, Ranges> {
  return groupBy(ranges.filter(isValidRange), ({ block }) => block);
}
