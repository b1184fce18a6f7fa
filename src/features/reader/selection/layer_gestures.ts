/*
 * Decides what a finger on the page means: a pull, a long press that selects a word, or the drag
 * of a selection's handle. Without a selection, down() lets the pull and the long press wait side
 * by side, and the finger's movement or stillness settles it. With one, only its handles answer.
 * Moves count only for the finger of the current press; once a second finger has ended that press,
 * nothing begins until all fingers have left.
 */
import type { Offset } from '../../../common/geometry.ts';
import type { ReaderEngine } from '../../../engine/reader/reader_engine.ts';
import { longestTap, moveSlop, type PointerPoint } from '../../../engine/reader/views/page_gestures.ts';
import type { ReaderInteractionLayerProps } from '../../../engine/reader/views/reader_interaction.ts';
import { PullGesture } from './pull_gesture.ts';
import { type SelectionEnd, TextSelection } from './text_selection.ts';

/** A flow counts as at its top up to this offset. */
const topOfFlow = 0.5;

export type LayerInputs = Omit<ReaderInteractionLayerProps, 'engine' | 'children' | 'underBars' | 'onTake'>;

/** Gives a finger to the pull, the long press or a selection's handle. A second finger ends them all. */
export class LayerGestures {
  readonly pull: PullGesture;
  readonly text: TextSelection;
  /**
   * Holds the fingers that are down, with or without a press. One that is never reported as up or
   * cancelled would make the next finger count as a second.
   */
  private readonly _pointers = new Set<number>();
  /** The finger that came first, while it is alone. */
  private _press: { readonly pointer: number; readonly start: Offset; hasMoved?: boolean } | undefined;
  private _longPress: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly _engine: ReaderEngine,
    private _inputs: LayerInputs,
  ) {
    this.text = new TextSelection(_engine, (isSelecting) => this._inputs.onInteraction(isSelecting));
    this.pull = new PullGesture({
      isTurning: () => _engine.turnInProgress,
      isBookmarked: () => this._inputs.bookmarked,
      onBegin: () => _engine.stopAutoPage(),
      toggleBookmark: () => this._inputs.onPullBookmark?.(),
    });
  }

  /**
   * Stays true until the press ends, even if the finger comes back to where it started.
   */
  get isDragging(): boolean {
    return this._press?.hasMoved ?? false;
  }

  update(inputs: LayerInputs): void {
    this._inputs = inputs;
  }

  down({ pointer, position }: PointerPoint, handle?: SelectionEnd): void {
    this._pointers.add(pointer);
    if (this._pointers.size > 1) {
      this._endPress();
      return this.text.clear();
    }
    this._press = { pointer, start: position };
    // Beside a handle this does nothing, so a selection is neither pulled away nor replaced by a
    // new long press.
    if (this.text.selection) return handle && this.text.grab(handle, position);
    const { scroll, onPullBookmark, onSelectionAction } = this._inputs;
    // In a flow a finger going down scrolls back, so it may pull only where there is nothing left
    // above.
    if (onPullBookmark && (!scroll || this._engine.scrollOffset <= topOfFlow)) this.pull.start(position);
    if (onSelectionAction) this._longPress = setTimeout(() => this._select(position), longestTap);
  }

  move({ pointer, position }: PointerPoint): void {
    if (this._press?.pointer !== pointer) return;
    const { start } = this._press;
    if (Math.hypot(position.x - start.x, position.y - start.y) > moveSlop) {
      this._press.hasMoved = true;
      clearTimeout(this._longPress);
    }
    // After a long press has selected a word, the same finger's moves go to the selection and no
    // longer to the pull.
    if (this.text.selection) this.text.drag(position);
    else this.pull.move(position);
  }

  up({ pointer }: PointerPoint): void {
    // Has to come before cancel(), which makes the pull forget that it was armed; the bookmark
    // would then not be toggled.
    if (this._press?.pointer === pointer) void this.pull.release();
    this.cancel(pointer);
  }

  cancel(pointer: number): void {
    this._pointers.delete(pointer);
    if (this._press?.pointer === pointer) this._endPress();
  }

  dispose(): void {
    this._endPress();
    this.pull.dispose();
    this.text.dispose();
  }

  private _select(position: Offset): void {
    // A page follows a finger that has moved less than a long press allows.
    if (!this._engine.turnInProgress) void this.text.selectWordAt(position);
  }

  /**
   * Also runs when there is no press, as on dispose(). It lets go of the handle but keeps the
   * selection, which only clear() takes away.
   */
  private _endPress(): void {
    this._press = undefined;
    clearTimeout(this._longPress);
    this.pull.cancel();
    this.text.release();
  }
}
