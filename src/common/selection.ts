import { ChangeNotifier } from './change_notifier.ts';

/** A list's selection mode, and the items chosen in it in the order of their choice. */
export class ItemSelection extends ChangeNotifier {
  private _ids: ReadonlySet<string> | undefined;

  get active(): boolean {
    return this._ids !== undefined;
  }

  get ids(): readonly string[] {
    return [...(this._ids ?? [])];
  }

  get count(): number {
    return this._ids?.size ?? 0;
  }

  has(id: string): boolean {
    return this._ids?.has(id) ?? false;
  }

  /** Begins the mode if need be, with just these chosen. */
  select(ids: Iterable<string> = []): void {
    this._ids = new Set(ids);
    this.notifyListeners();
  }

  toggle(id: string): void {
    this.select(this.has(id) ? this.ids.filter((other) => other !== id) : [...this.ids, id]);
  }

  /** Forgets the items that have left the list. */
  prune(isListed: (id: string) => boolean): void {
    const kept = this.ids.filter(isListed);
    if (kept.length < this.count) this.select(kept);
  }

  end(): void {
    if (!this.active) return;
    this._ids = undefined;
    this.notifyListeners();
  }
}
