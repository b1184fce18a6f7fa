import { ChangeNotifier } from './change_notifier.ts';

/** Counts down to when another code may be asked for. It reckons from deadlines: phones stop timers in the background. */
export class ResendTimer extends ChangeNotifier {
  private readonly _deadlines = new Map<string, number>();
  private _tick: ReturnType<typeof setTimeout> | undefined;

  start(seconds: number, key = ''): void {
    this._deadlines.set(key, Date.now() + seconds * 1000);
    this._count();
  }

  /** Whole seconds, rounded up; 0 when a code may be sent. */
  remaining(key = ''): number {
    return Math.max(0, Math.ceil(((this._deadlines.get(key) ?? 0) - Date.now()) / 1000));
  }

  override dispose(): void {
    clearTimeout(this._tick);
    super.dispose();
  }

  private _count(): void {
    clearTimeout(this._tick);
    const waits = [...this._deadlines.values()].map((deadline) => deadline - Date.now()).filter((wait) => wait > 0);
    if (waits.length > 0 && !this.disposed) {
      this._tick = setTimeout(() => this._count(), Math.min(...waits.map((wait) => wait % 1000 || 1000)));
    }
    this.notifyListeners();
  }
}
