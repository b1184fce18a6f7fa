/** What the browser's window offers of its history; tests give one of their own. */
export interface HistoryWindow {
  readonly history: Pick<History, 'state' | 'pushState' | 'go'>;
  addEventListener(type: 'popstate', listener: (event: { readonly state: unknown }) => void): void;
  removeEventListener(type: 'popstate', listener: (event: { readonly state: unknown }) => void): void;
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
 */
export class HistoryDepth {
  private _wanted = 0;
  private _actual: number;
  private _target: number | undefined;

  constructor(
    private readonly _window: HistoryWindow,
    private readonly _onBack: () => void,
  ) {
    this._window.addEventListener('popstate', this._onPopState);
    // After a reload the browser still stands where the closed pages were.
    this._actual = depthOf(this._window.history.state);
    this._settle();
  }

  set(depth: number): void {
    this._wanted = depth;
    this._settle();
  }

  dispose(): void {
    this._window.removeEventListener('popstate', this._onPopState);
  }

  private _settle(): void {
    if (this._target !== undefined) return;
    while (this._actual < this._wanted) this._window.history.pushState({ depth: ++this._actual }, '');
    if (this._actual > this._wanted) {
      this._target = this._wanted;
      this._window.history.go(this._wanted - this._actual);
    }
  }

  private readonly _onPopState = ({ state }: { readonly state: unknown }) => {
    const expected = this._target ?? this._actual;
    this._target = undefined;
    this._actual = depthOf(state);
    // Browsers may skip entries on the way back; one press still closes one thing.
    if (this._actual < expected) this._onBack();
    this._settle();
  };
}
