import type { ReadingTextRange } from './reading_text_range.ts';

/** In view coordinates. */
export interface HitRect {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** What a tap or a selection hit, as the reading screen takes it. */
export interface HitMessage {
  readonly kind: HitGranularity;
  readonly text: string;
  /** Of a word, its sentence; of a sentence, the one before it. */
  readonly context: string | undefined;
  readonly language: string | undefined;
  readonly cfi: string | undefined;
  readonly rect: HitRect | undefined;
  readonly ranges: readonly ReadingTextRange[];
}

/** Whether words that hyphens join are one, as "merry-go-round" is. */
export type IsOneWord = (joined: Pick<HitMessage, 'text' | 'context' | 'language'>) => Promise<boolean>;

export type HitGranularity = 'word' | 'sentence' | 'paragraph';
