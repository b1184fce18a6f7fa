/*
 * Wraps the page in an element whose pointers go to one LayerGestures, and draws what comes of
 * them: the pulled page, the word cursor and the selection with its menu. The gestures are created
 * once and get the newest props after each render, so a press or a selection survives a render.
 * The pull's distance goes past React into a CSS variable, whereas a change of the selection
 * renders the layer anew.
 */
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { preventFling } from '../../../engine/reader/views/fingers/prevent_fling.ts';
import type { ReaderInteractionLayerProps } from '../../../engine/reader/views/reader_interaction.ts';
import { type PointerListener, usePointers } from '../../../engine/reader/views/use_pointers.ts';
import { useSelected } from '../../../ui/use_notifier.ts';
import { CursorView } from './cursor_view.tsx';
import styles from './interaction_layer.module.css';
import { LayerGestures } from './layer_gestures.ts';
import { PullView } from './pull_view.tsx';
import { handleAt, SelectionView } from './selection_view.tsx';

/** Lies around the text: pulling it down toggles the bookmark, a long press selects, keys move a cursor. */
export function ReaderInteractionLayer({
  engine,
  children,
  underBars,
  onTake,
  ...inputs
}: ReaderInteractionLayerProps) {
  const area = useRef<HTMLDivElement>(null);
  const [gestures] = useState(() => new LayerGestures(engine, inputs));
  const { pull, text } = gestures;
  const selection = useSelected(text, () => text.selection);
  // Has no dependency list on purpose: it runs after each render and before the browser paints, so
  // callbacks of an older render don't linger in the gestures.
  useLayoutEffect(() => gestures.update(inputs));
  useEffect(() => () => gestures.dispose(), [gestures]);
  // The page follows the finger without being drawn anew.
  useEffect(() => pull.addListener(() => area.current?.style.setProperty('--pull', `${pull.distance}px`)), [pull]);
  const pointers = useMemo(
    (): PointerListener => ({
      // Only the first touch tells whether the finger holds a handle; later moves follow from what
      // it began.
      down: (point, target) => gestures.down(point, handleAt(target)),
      move: (point) => gestures.move(point),
      up: (point) => gestures.up(point),
      cancel: (pointer) => gestures.cancel(pointer),
    }),
    [gestures],
  );
  usePointers(area, pointers);
  // Passes a function, since isDragging changes without a render.
  useEffect(() => preventFling(area.current!, () => gestures.isDragging), [gestures]);

  return (
    // Phones answer a long press with a menu of their own.
    <div ref={area} className={styles.layer} onContextMenu={(event) => event.preventDefault()}>
      <div className={styles.page} data-follows={!inputs.scroll} data-testid="reader-pulled-page">
        {children}
      </div>
      <PullView pull={pull} bookmarked={inputs.bookmarked} />
      {!underBars && (
        <CursorView
          engine={engine}
          area={area}
          text={text}
          hasActions={inputs.onSelectionAction !== undefined}
          onTake={onTake}
        />
      )}
      {selection && (
        <SelectionView
          text={text}
          selection={selection}
          onAction={(action) => {
            // Clearing comes first, so a word cursor that was selecting has its focus back before
            // the action opens anything. The action still gets `selection`, the value of this
            // render.
            text.clear();
            void inputs.onSelectionAction?.(action, selection);
          }}
        />
      )}
    </div>
  );
}
