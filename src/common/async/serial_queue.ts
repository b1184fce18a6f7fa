/** Runs steps one after the other, in the order of the calls. A failed step fails its own caller only. */
export class SerialQueue {
  private _tail: Promise<unknown> = Promise.resolve();

  /** Never call this from inside a step of the same queue: both would wait for ever. */
  run<T>(step: () => T | Promise<T>): Promise<T> {
    const result = this._tail.then(step);
    this._tail = result.catch(() => {});
    return result;
  }

  /** Resolves when every step added so far has ended. */
  async idle(): Promise<void> {
    await this._tail;
  }
}
