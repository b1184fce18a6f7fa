import type { HistoryWindow } from '../history_depth.ts';

/** A browser's history as browsers do it: going somewhere takes a while, and starts from where one is by then. */
export class FakeBrowser extends EventTarget implements HistoryWindow {
  entries: unknown[] = [null];
  index = 0;
  left = false;
  private _tapped = false;
  /** An entry was made without a tap: the browser's own Back passes all of them by. */
  private _skipsEntries = false;

  readonly history: HistoryWindow['history'];

  constructor() {
    super();
    const at = () => this.entries[this.index];
    this.history = {
      get state() {
        return at();
      },
      pushState: (state: unknown) => {
        this.entries = [...this.entries.slice(0, this.index + 1), state];
        this.index++;
        this._skipsEntries ||= !this._tapped;
      },
      go: (delta = 0) => {
        setTimeout(() => {
          const next = this.index + delta;
          if (next < 0) this.left = true;
          if (next < 0 || next >= this.entries.length) return;
          this.index = next;
          this.dispatchEvent(new Event('popstate'));
        }, 5);
      },
    };
  }

  tap(): void {
    this._tapped = true;
    this._skipsEntries = false;
    this.dispatchEvent(new Event('pointerup'));
  }

  /** The browser's own Back. */
  pressBack(): void {
    this._tapped = false;
    this.history.go(this._skipsEntries ? -this.index - 1 : -1);
  }
}
