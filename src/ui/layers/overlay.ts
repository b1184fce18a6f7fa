import type { ReactNode } from 'react';
import { ChangeNotifier } from '../../common/change_notifier.ts';

export interface OverlayEntry {
  readonly id: number;
  readonly content: ReactNode;
}

/** What lies above every page, sheet and dialog. */
export class Overlay extends ChangeNotifier {
  private _entries: readonly OverlayEntry[] = [];
  private _nextId = 1;

  get entries(): readonly OverlayEntry[] {
    return this._entries;
  }

  /** Returns the function that takes the content away again. */
  insert(content: ReactNode): () => void {
    const entry = { id: this._nextId++, content };
    this._entries = [...this._entries, entry];
    this.notifyListeners();
    return () => {
      if (!this._entries.includes(entry)) return;
      this._entries = this._entries.filter((other) => other !== entry);
      this.notifyListeners();
    };
  }
}
