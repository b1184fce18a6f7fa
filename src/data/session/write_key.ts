/** The same idempotency key for as long as the same write is tried, so that the service does it once. */
export class WriteKey {
  private _last: { readonly write: string; readonly key: string } | undefined;

  of(...inputs: readonly unknown[]): string {
    const write = JSON.stringify(inputs);
    if (this._last?.write !== write) this._last = { write, key: crypto.randomUUID() };
    return this._last.key;
  }

  /** The write is done: whoever asks for the same again means another. */
  forget(): void {
    this._last = undefined;
  }
}
