import { Emitter } from '../../../common/async/emitter.ts';

/**
 * Events that are told once the step that caused them is over, in the order of their causes: a listener that calls
 * back never finds things half done.
 */
export class Broadcast<T> {
  private readonly _emitter = new Emitter<T>();
  private _closed = false;

  /** Returns the function that ends the subscription. */
  listen(listener: (event: T) => void): () => void {
    return this._emitter.listen(listener);
  }

  emit(event: T): void {
    if (!this._closed) queueMicrotask(() => this._emitter.emit(event));
  }

  close(): void {
    this._closed = true;
    this._emitter.close();
  }
}
