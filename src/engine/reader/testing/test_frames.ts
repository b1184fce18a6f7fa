/** Frames that come when the test says so. */
export class TestFrames {
  skipsMotion = false;
  private _callbacks = new Map<number, (time: number) => void>();
  private _handles = 0;
  private _time = 0;

  constructor(private readonly _interval: number) {}

  request(callback: (time: number) => void): number {
    this._callbacks.set(++this._handles, callback);
    return this._handles;
  }

  cancel(handle: number): void {
    this._callbacks.delete(handle);
  }

  /** False when nobody had asked for it. */
  next(): boolean {
    const callbacks = [...this._callbacks.values()];
    this._callbacks.clear();
    this._time += this._interval;
    for (const callback of callbacks) callback(this._time);
    return callbacks.length > 0;
  }

  /** Runs every animation to its end and tells how many frames that took. */
  drain(): number {
    let count = 0;
    while (this.next()) count++;
    return count;
  }
}
