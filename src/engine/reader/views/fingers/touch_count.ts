/** Knows whether a finger is alone on the screen, or was joined by others. */
export class TouchCount {
  private readonly _pointers = new Set<number>();
  private _isMultiTouch = false;

  /** From the second finger on, until the last one has left. */
  get isMultiTouch(): boolean {
    return this._isMultiTouch;
  }

  add(pointer: number): void {
    if (this._pointers.size > 0) this._isMultiTouch = true;
    this._pointers.add(pointer);
  }

  remove(pointer: number): void {
    this._pointers.delete(pointer);
    if (this._pointers.size === 0) this._isMultiTouch = false;
  }
}
