/** Tells its listeners that something about it changed; the base of every service and screen state. */
export class ChangeNotifier {
  private readonly _listeners = new Set<() => void>();
  private _revision = 0;
  private _disposed = false;

  get disposed(): boolean {
    return this._disposed;
  }

  /** Rises with every notification, so that a screen can tell whether it missed one. */
  get revision(): number {
    return this._revision;
  }

  addListener(listener: () => void): void {
    if (!this._disposed) this._listeners.add(listener);
  }

  removeListener(listener: () => void): void {
    this._listeners.delete(listener);
  }

  dispose(): void {
    this._disposed = true;
    this._listeners.clear();
  }

  protected notifyListeners(): void {
    if (this._disposed) return;
    this._revision++;
    // A listener may remove itself or others while it is told.
    for (const listener of [...this._listeners]) {
      if (this._listeners.has(listener)) listener();
    }
  }
}

/** One value that can be listened to; setting an equal value tells nobody. */
export class ValueNotifier<T> extends ChangeNotifier {
  private _value: T;

  constructor(value: T) {
    super();
    this._value = value;
  }

  get value(): T {
    return this._value;
  }

  set value(next: T) {
    if (Object.is(next, this._value)) return;
    this._value = next;
    this.notifyListeners();
  }
}
