/** A typed broadcast of events: every listener of the moment hears each event, none is kept for later ones. */
export class Emitter<T> {
  private readonly _listeners = new Set<(event: T) => void>();

  /** Returns the function that ends the subscription. */
  listen(listener: (event: T) => void): () => void {
    this._listeners.add(listener);
    return () => this._listeners.delete(listener);
  }

  emit(event: T): void {
    for (const listener of [...this._listeners]) listener(event);
  }

  close(): void {
    this._listeners.clear();
  }
}
