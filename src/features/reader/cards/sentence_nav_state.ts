import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { emptySentenceNav, type SentenceNav } from '../../../engine/worker/book_jobs.ts';

const untilLocated = { polls: 7, wait: 700 };
const untilCounted = { polls: 30, wait: 1200 };

/** The sentences after one, asked for again and again while the book's sentences are still being counted. */
export class SentenceNavState extends ChangeNotifier {
  private _nav = emptySentenceNav;
  private _hidden = false;
  private _polls = 0;
  private _timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly _ask: () => Promise<SentenceNav>) {
    super();
    void this._poll();
  }

  get nav(): SentenceNav {
    return this._nav;
  }

  /** The sentence was not found, and is no longer looked for. */
  get hidden(): boolean {
    return this._hidden;
  }

  override dispose(): void {
    clearTimeout(this._timer);
    super.dispose();
  }

  private async _poll(): Promise<void> {
    const nav = await this._ask().catch(() => emptySentenceNav);
    if (this.disposed) return;
    this._nav = nav;
    const isLocated = nav.index >= 0;
    if (!isLocated || nav.total < 0) {
      const { polls, wait } = isLocated ? untilCounted : untilLocated;
      if (this._polls++ < polls) this._timer = setTimeout(() => void this._poll(), wait);
      else this._hidden = !isLocated;
    }
    this.notifyListeners();
  }
}
