/** What the browser's window offers of its history; tests give one of their own. */
export interface HistoryWindow {
  readonly history: Pick<History, 'state' | 'pushState' | 'go'>;
  addEventListener(
    type: 'popstate' | 'pointerup' | 'click',
    listener: (event: Event) => void,
    options: AddEventListenerOptions,
  ): void;
}

/** Tells of every tap: a book's page sends no click, and a key no pointer. */
export function listenForTaps(
  window: Pick<HistoryWindow, 'addEventListener'>,
  onTap: (event: Event) => void,
  signal: AbortSignal,
): void {
  for (const type of ['pointerup', 'click'] as const) window.addEventListener(type, onTap, { capture: true, signal });
}

function depthOf(state: unknown): number {
  const depth = (state as { depth?: unknown } | null)?.depth;
  return typeof depth === 'number' ? depth : 0;
}

/**
 * Keeps the browser's history as deep as the app's stack of pages, so that the system's Back closes the topmost.
 *
 * Going back takes the browser a while, and a new entry made meanwhile would be the one that is left. So only one step
 * is ever under way; what else is wanted by then follows when it has arrived.
 *
 * An entry made after a Back with no tap in between makes browsers skip all the app's entries at the next Back. So a
 * tap lays one spare entry on top, for a Back that the page refuses; once that is spent, the entries ahead serve again.
 */
export class HistoryDepth {
  private _wanted = 0;
  private _actual: number;
  /** The last entry there is; the browser may stand before it. */
  private _last: number;
  private _target: number | undefined;
  private _tapped = false;
  private readonly _listening = new AbortController();

  constructor(
    private readonly _window: HistoryWindow,
    private readonly _onBack: () => void,
  ) {
    const { signal } = this._listening;
    _window.addEventListener('popstate', this._onPopState, { capture: true, signal });
    listenForTaps(_window, this._onTap, signal);
    // After a reload the browser still stands where the closed pages were.
    this._actual = this._last = depthOf(_window.history.state);
    this._settle();
  }

  set(depth: number): void {
    this._wanted = depth;
    this._settle();
  }

  dispose(): void {
    this._listening.abort();
  }

  private _settle(): void {
    if (this._target !== undefined) return;
    const withSpare = this._wanted === 0 ? 0 : this._wanted + 1;
    const madeBefore = Math.min(this._wanted, this._last);
    if (this._actual > withSpare) this._go(withSpare);
    else if (this._tapped) this._pushUpTo(withSpare);
    else if (this._actual < madeBefore) this._go(madeBefore);
    else this._pushUpTo(this._wanted);
  }

  private _go(depth: number): void {
    this._target = depth;
    this._window.history.go(depth - this._actual);
  }

  private _pushUpTo(depth: number): void {
    while (this._actual < depth) {
      this._last = ++this._actual;
      this._window.history.pushState({ depth: this._actual }, '');
    }
  }

  private readonly _onTap = () => {
    this._tapped = true;
    this._settle();
  };

  private readonly _onPopState = () => {
    const expected = this._target ?? this._actual;
    this._target = undefined;
    this._actual = depthOf(this._window.history.state);
    // Browsers may skip entries on the way back; one press still closes one thing.
    if (this._actual < expected) {
      this._tapped = false;
      this._onBack();
    }
    this._settle();
  };
}
