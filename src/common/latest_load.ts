import { ChangeNotifier } from './change_notifier.ts';
import { debugLog, describeError } from './debug_log.ts';

export type LoadOutcome = 'loaded' | 'failed' | 'overtaken';

/** The newest load of one owner. What shows stays while it loads again, and also when that fails. */
export class LatestLoad<T> extends ChangeNotifier {
  private _value: T | undefined;
  private _failure: unknown;
  private _loading = false;
  private _owner: unknown;
  private _generation = 0;

  /** A screen's state hands in its own `notifyListeners`. */
  constructor(onChange?: () => void) {
    super();
    if (onChange) this.addListener(onChange);
  }

  get value(): T | undefined {
    return this._value;
  }

  get loading(): boolean {
    return this._loading;
  }

  /** Why the last load failed, also while an older value shows. */
  get failure(): unknown {
    return this._failure;
  }

  /** Why there is nothing to show. */
  get error(): unknown {
    return this._value === undefined ? this._failure : undefined;
  }

  /**
   * Never rejects. What was loaded for another owner (a reader, a filter) goes at once.
   * Work of several steps asks `isCurrent` to end early, and can show what it has meanwhile.
   */
  async load(
    fetch: (isCurrent: () => boolean, showMeanwhile: (value: T) => void) => Promise<T>,
    owner: unknown = this._owner,
  ): Promise<LoadOutcome> {
    const kept = Object.is(owner, this._owner) ? this._value : undefined;
    const generation = ++this._generation;
    const isCurrent = () => generation === this._generation;
    this._owner = owner;
    this._show(kept, true);
    try {
      const value = await fetch(isCurrent, (interim) => isCurrent() && this._show(interim, true));
      if (!isCurrent()) return 'overtaken';
      this._show(value, false);
      return 'loaded';
    } catch (failure) {
      if (!isCurrent()) return 'overtaken';
      debugLog(`Loading failed: ${describeError(failure)}`);
      this._show(this._value, false, failure);
      return 'failed';
    }
  }

  /** What is known better than any load under way, such as the list after a deletion; those are dropped. */
  set(value: T | undefined): void {
    this._generation++;
    this._show(value, false);
  }

  override dispose(): void {
    this._generation++;
    super.dispose();
  }

  private _show(value: T | undefined, loading: boolean, failure?: unknown): void {
    this._value = value;
    this._loading = loading;
    this._failure = failure;
    this.notifyListeners();
  }
}
