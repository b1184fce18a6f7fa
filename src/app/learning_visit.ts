export type LearningView = 'records' | 'vocab';

/** One selection of the learning tab; the page tells a new one from the last by its identity. */
export interface LearningVisit {
  /** Absent: the view that was shown last. */
  readonly view?: LearningView | undefined;
}
