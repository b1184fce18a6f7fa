import type { BookLocations, SearchResult } from '../../worker/book_jobs.ts';
import type { HitMessage } from './hit_message.ts';

/** The opened book's first page shows; its first `Location` follows. */
export interface EngineReady {
  readonly kind: 'ready';
  readonly title: string;
}

export interface EngineError {
  readonly kind: 'error';
  readonly message: string;
}

export interface EngineHit {
  readonly kind: 'hit';
  readonly hit: HitMessage;
}

/** A tap lies on a word, but may still become a double one. Nothing is marked yet. */
export interface EngineWordTouched {
  readonly kind: 'wordTouched';
  readonly hit: HitMessage;
}

/** The reader asked for the screen's bars, or to be rid of them. */
export interface EngineUiToggle {
  readonly kind: 'uiToggle';
}

export interface EngineAutoPageStopped {
  readonly kind: 'autoPageStopped';
}

export interface EngineLocationsReady {
  readonly kind: 'locationsReady';
  readonly locations: BookLocations;
}

export interface EngineTocPages {
  readonly kind: 'tocPages';
  /** Whole-book page of each entry of the contents; undefined when none are known in this layout. */
  readonly pages: readonly (number | undefined)[] | undefined;
}

export interface EngineSearchResult {
  readonly kind: 'searchResult';
  readonly searchId: number;
  readonly results: readonly SearchResult[];
}

export interface EngineSearchProgress {
  readonly kind: 'searchProgress';
  readonly searchId: number;
  readonly searched: number;
  readonly total: number;
}

export interface EngineSearchDone {
  readonly kind: 'searchDone';
  readonly searchId: number;
  /** The search stopped at its limit of hits. */
  readonly truncated: boolean;
}

/** A section can't be read and is passed over from now on. Told once a section and opening. */
export interface EngineSectionSkipped {
  readonly kind: 'sectionSkipped';
  readonly sectionIndex: number;
}

export type EngineEvent =
  | EngineReady
  | EngineError
  | EngineHit
  | EngineWordTouched
  | EngineUiToggle
  | EngineAutoPageStopped
  | EngineLocationsReady
  | EngineTocPages
  | EngineSearchResult
  | EngineSearchProgress
  | EngineSearchDone
  | EngineSectionSkipped;
