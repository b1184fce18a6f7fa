import type { HistoryWindow } from '../history_depth.ts';

/** A browser's history as browsers do it: going somewhere takes a while, and starts from where one is by then. */
export class FakeBrowser implements HistoryWindow {
  entries: unknown[] = [null];
  index = 0;
  left = false;
  private readonly _listeners = new Set<(event: { readonly state: unknown }) => void>();

  readonly history: HistoryWindow['history'];

  constructor() {
    const at = () => this.entries[this.index];
    this.history = {
      get state() {
        return at();
      },
      pushState: (state: unknown) => {
        this.entries = [...this.entries.slice(0, this.index + 1), state];
        this.index++;
      },
      go: (delta = 0) => {
        setTimeout(() => {
          const next = this.index + delta;
          if (next < 0) this.left = true;
          if (next < 0 || next >= this.entries.length) return;
          this.index = next;
          for (const listener of this._listeners) listener({ state: at() });
        }, 5);
      },
    };
  }

  addEventListener(_: 'popstate', listener: (event: { readonly state: unknown }) => void): void {
    this._listeners.add(listener);
  }

  removeEventListener(_: 'popstate', listener: (event: { readonly state: unknown }) => void): void {
    this._listeners.delete(listener);
  }
}
