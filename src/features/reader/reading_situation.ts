import { ChangeNotifier, ValueNotifier } from '../../common/change_notifier.ts';

/**
 * The conditions under which a book is open. Each has one writer; a duty listens, to one or to all, and decides for
 * itself whether it works. No duty pauses another.
 */
export class ReadingSituation extends ChangeNotifier {
  /** The first page shows. */
  readonly ready = this._condition(false);
  readonly inForeground = this._condition(true);
  /** No page, sheet or dialog lies over the screen. */
  readonly onTop = this._condition(true);
  readonly barsShown = this._condition(false);
  readonly endPageShown = this._condition(false);

  /** Time with the book, also while looking something up. */
  get countsTime(): boolean {
    return this.ready.value && this.inForeground.value && !this.endPageShown.value;
  }

  /** The reader has the text before them and nothing else. */
  get showsOnlyText(): boolean {
    return this.countsTime && this.onTop.value && !this.barsShown.value;
  }

  private _condition(value: boolean): ValueNotifier<boolean> {
    const condition = new ValueNotifier(value);
    condition.addListener(() => this.notifyListeners());
    return condition;
  }
}
