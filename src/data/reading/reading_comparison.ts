import { intersectReadingRanges, rangeLength } from './reading_ranges.ts';
import type { ReadingRound } from './reading_round.ts';
import { ReadingRoundWithText } from './reading_round_with_text.ts';

/** Less text in common tells nothing about a reader. */
const leastShared = 200;

/** What two rounds of a book say about the text that both of them read. */
export class ReadingComparison {
  static readonly impossible = new ReadingComparison(0, undefined, undefined);

  constructor(
    readonly sharedChars: number,
    /** The share of the common text that each round translated. */
    readonly firstTranslationRatio: number | undefined,
    readonly secondTranslationRatio: number | undefined,
  ) {}

  /** How much less the first round, which is the newer one, translated; none when they have too little in common. */
  get improvement(): number | undefined {
    if (this.sharedChars < leastShared) return undefined;
    return this.secondTranslationRatio! - this.firstTranslationRatio!;
  }
}

export function compareReadingRounds(first: ReadingRound, second: ReadingRound): ReadingComparison {
  const haveText = first instanceof ReadingRoundWithText && second instanceof ReadingRoundWithText;
  if (!haveText || first.bookKey !== second.bookKey) return ReadingComparison.impossible;
  const shared = intersectReadingRanges(first.readRanges, second.readRanges);
  const sharedChars = rangeLength(shared);
  if (sharedChars === 0) return ReadingComparison.impossible;
  const ratioOf = ({ translationRanges }: ReadingRoundWithText) =>
    rangeLength(intersectReadingRanges(shared, translationRanges)) / sharedChars;
  return new ReadingComparison(sharedChars, ratioOf(first), ratioOf(second));
}
