/** The events of one request for one reader, in order. Events that come between two reads wait for the next. */
export class EventStream<T> implements AsyncIterableIterator<T> {
  private readonly _events: T[] = [];
  private _end: { readonly error?: unknown } | undefined;
  private _wake: (() => void) | undefined;

  /** True once no further event will be added. */
  get ended(): boolean {
    return this._end !== undefined;
  }

  add(event: T): void {
    if (this._end) return;
    this._events.push(event);
    this._wake?.();
  }

  /** Ends the stream after the events already added; with an error, the reader gets it last. */
  end(outcome: { readonly error?: unknown } = {}): void {
    this._end ??= outcome;
    this._wake?.();
  }

  /** Stops the reader at once: events it hasn't read yet are dropped. */
  cancel(): void {
    this._events.length = 0;
    this._end = {};
    this._wake?.();
  }

  async next(): Promise<IteratorResult<T, undefined>> {
    while (this._events.length === 0 && !this._end) {
      await new Promise<void>((resolve) => (this._wake = resolve));
    }
    if (this._events.length > 0) return { done: false, value: this._events.shift()! };
    const { error } = this._end!;
    this._end = {};
    if (error !== undefined) throw error;
    return { done: true, value: undefined };
  }

  async return(): Promise<IteratorResult<T, undefined>> {
    this.cancel();
    return { done: true, value: undefined };
  }

  [Symbol.asyncIterator](): this {
    return this;
  }
}
