/** A book that can't be opened. `code` is "invalid" with a message that says why. */
export class BookOpenException extends Error {
  readonly code: string;

  constructor(code: string, message: string) {
    super(message);
    this.name = 'BookOpenException';
    this.code = code;
  }
}

/** A request that the book worker could not answer: "disposed", "error", or the code of its own error. */
export class BookWorkerException extends Error {
  readonly code: string;

  constructor(code: string, message: string) {
    super(message);
    this.name = 'BookWorkerException';
    this.code = code;
  }
}
