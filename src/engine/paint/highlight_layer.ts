/*
 * Keeps two independent sets of rectangles, a hit that stays until it is replaced or cleared and a
 * flash that a timer takes away. Each change of either is told to the listeners, which read the
 * new state through the getters. One timer serves both kinds of flash, so a new flash replaces the
 * one before it.
 */
import { ChangeNotifier } from '../../common/change_notifier.ts';
import type { Rect } from '../../common/geometry.ts';

export type HighlightFlashKind = 'sentence' | 'search';

const flashDurations: Readonly<Record<HighlightFlashKind, number>> = { sentence: 1500, search: 2000 };

/** Marks that lie over the page and come and go without the page being painted again. In page coordinates. */
export class HighlightLayer extends ChangeNotifier {
  private _hitRects: readonly Rect[] = [];
  private _flashRects: readonly Rect[] = [];
  private _flashKind: HighlightFlashKind | undefined;
  private _flashTimer: ReturnType<typeof setTimeout> | undefined;

  /** What a tap selected. */
  get hitRects(): readonly Rect[] {
    return this._hitRects;
  }

  /** Where a jump has landed; shows for a moment. */
  get flashRects(): readonly Rect[] {
    return this._flashRects;
  }

  get flashKind(): HighlightFlashKind | undefined {
    return this._flashKind;
  }

  showHit(rects: readonly Rect[]): void {
    // Copied, so that a caller who changes its array later doesn't alter what is shown without a
    // notification.
    this._hitRects = [...rects];
    this.notifyListeners();
  }

  clearHit(): void {
    if (this._hitRects.length > 0) this.showHit([]);
  }

  flashSentence(rects: readonly Rect[]): void {
    this._flash('sentence', rects);
  }

  flashSearch(rects: readonly Rect[]): void {
    this._flash('search', rects);
  }

  /**
   * The hit is emptied without notifying, because _endFlash does so once for both.
   */
  clearAll(): void {
    this._hitRects = [];
    this._endFlash();
  }

  override dispose(): void {
    // A timer left running would notify listeners after the layer is disposed of.
    clearTimeout(this._flashTimer);
    super.dispose();
  }

  private _flash(kind: HighlightFlashKind, rects: readonly Rect[]): void {
    // Without this the earlier flash's timer would cut the new one short.
    clearTimeout(this._flashTimer);
    this._flashRects = [...rects];
    this._flashKind = kind;
    this._flashTimer = setTimeout(() => this._endFlash(), flashDurations[kind]);
    this.notifyListeners();
  }

  private _endFlash(): void {
    // Does nothing when the timer itself led here, but is needed when clearAll ends a flash early.
    clearTimeout(this._flashTimer);
    this._flashRects = [];
    this._flashKind = undefined;
    this.notifyListeners();
  }
}
