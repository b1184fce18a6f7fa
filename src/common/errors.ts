/** Data from outside doesn't have the form it must have; the message names the bad part. */
export class FormatError extends Error {
  override readonly name = 'FormatError';
}

/** A service was asked for something that it can't do now, or never does in this edition. */
export class StateError extends Error {
  override readonly name = 'StateError';
}
