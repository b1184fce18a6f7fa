import { joinSentences } from './join_sentences.ts';
import { RuleTextSegmenter } from './rule_text_segmenter.ts';
import type { Segment, TextSegmenter } from './text_segmenter.ts';

const segmenters = new Map<string, Intl.Segmenter>();

/** Finds sentences and words with the browser's own rules and dictionaries. */
export class PlatformTextSegmenter implements TextSegmenter {
  static readonly isAvailable = typeof Intl !== 'undefined' && 'Segmenter' in Intl;
  private readonly _fallback: TextSegmenter;

  constructor(fallback: TextSegmenter) {
    this._fallback = fallback;
  }

  /** The sentences at once, for work through a whole book; by the rules where the platform has no segmenter. */
  static segmentSentences(text: string, language: string): Segment[] {
    if (!PlatformTextSegmenter.isAvailable) return RuleTextSegmenter.segmentSentences(text, language);
    return joinSentences(text, endsOf(segmenterFor(language, 'sentence').segment(text)), language);
  }

  async sentences(text: string, language: string): Promise<readonly Segment[]> {
    if (!PlatformTextSegmenter.isAvailable) return this._fallback.sentences(text, language);
    return PlatformTextSegmenter.segmentSentences(text, language);
  }

  async words(text: string, language: string): Promise<readonly Segment[]> {
    if (!PlatformTextSegmenter.isAvailable) return this._fallback.words(text, language);
    return Array.from(segmenterFor(language, 'word').segment(text), ({ index, segment, isWordLike }) => {
      return { start: index, end: index + segment.length, isWordLike: isWordLike === true };
    });
  }
}

function* endsOf(segments: Iterable<Intl.SegmentData>): Generator<number> {
  for (const { index, segment } of segments) yield index + segment.length;
}

function segmenterFor(language: string, granularity: 'sentence' | 'word'): Intl.Segmenter {
  const key = `${granularity} ${language}`;
  let segmenter = segmenters.get(key);
  if (!segmenter) {
    try {
      segmenter = new Intl.Segmenter(language, { granularity });
    } catch {
      // Books write anything into their language.
      segmenter = new Intl.Segmenter(undefined, { granularity });
    }
    segmenters.set(key, segmenter);
  }
  return segmenter;
}
