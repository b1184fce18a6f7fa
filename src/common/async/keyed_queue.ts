/**
 * Runs work on the same keys one after the other, in the order of the calls; a failure holds up nothing.
 * Never call `run` from inside work on the same key: both would wait for ever.
 */
export class KeyedQueue {
  private readonly _last = new Map<string, Promise<unknown>>();

  run<T>(keys: readonly string[], work: () => Promise<T>): Promise<T> {
    const result = Promise.all(keys.map((key) => this._last.get(key))).then(work);
    const settled = result
      .catch(() => {})
      .then(() => {
        for (const key of keys) if (this._last.get(key) === settled) this._last.delete(key);
      });
    for (const key of keys) this._last.set(key, settled);
    return result;
  }

  /** Resolves when all work added so far has ended. */
  readonly idle = async (): Promise<void> => void (await Promise.all(this._last.values()));
}
