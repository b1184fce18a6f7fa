import type { JsonObject } from '../../common/json_values.ts';
import type { ReadText } from './reading_ranges.ts';
import { countTranslated, rangeLength, readStoredText } from './reading_ranges.ts';
import type { RoundFields } from './reading_round.ts';
import { ReadingRound } from './reading_round.ts';

/** A round that knows which text it has read and translated. Only its own device does: the service never gets it. */
export class ReadingRoundWithText extends ReadingRound implements ReadText {
  readonly readRanges: ReadText['readRanges'];
  readonly translationRanges: ReadText['translationRanges'];

  constructor(round: RoundFields, text: ReadText) {
    super({ ...round, readChars: rangeLength(text.readRanges), translatedChars: countTranslated(text) });
    this.readRanges = text.readRanges;
    this.translationRanges = text.translationRanges;
  }

  /** Reads the older form, in which a round was stored with its text. */
  static override fromJson(json: JsonObject): ReadingRoundWithText {
    return new ReadingRoundWithText(ReadingRound.fromJson(json), readStoredText(json));
  }

  override copyWith(changes: RoundFields): ReadingRoundWithText {
    return new ReadingRoundWithText({ ...this, ...changes }, this);
  }
}
