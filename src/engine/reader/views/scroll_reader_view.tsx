import { useCallback, useEffect, useRef, useState } from 'react';
import type { ReaderEngine } from '../reader_engine.ts';
import { pageCanvas } from './page_canvas.ts';
import { PageSurface } from './page_surface.tsx';
import { PageText } from './page_text.tsx';
import styles from './reader_view.module.css';
import type { HostRef } from './reader_view_host.ts';
import { ScrollReaderState } from './scroll_reader_state.ts';
import { TurnButton } from './turn_button.tsx';
import { type KeyPress, useKeys } from './use_keys.ts';
import { usePointers } from './use_pointers.ts';

export interface ScrollReaderViewProps {
  readonly engine: ReaderEngine;
  /** Pulling the first screen down is for the bookmark. */
  readonly pullBookmark: boolean;
  readonly host: HostRef;
  readonly isSelecting: () => boolean;
}

/** Shows the present section as one flow that scrolls. */
export function ScrollReaderView({ engine, pullBookmark, host, isSelecting }: ScrollReaderViewProps) {
  const area = useRef<HTMLDivElement>(null);
  const [state] = useState(() => new ScrollReaderState(engine, pageCanvas(), host, isSelecting));
  useEffect(() => state.setPullBookmark(pullBookmark), [state, pullBookmark]);
  useEffect(() => () => state.dispose(), [state]);
  usePointers(area, state);
  useKeys(
    area,
    useCallback((press: KeyPress) => state.pressKey(press), [state]),
  );
  return (
    <div
      ref={area}
      className={styles.view}
      data-testid="reader-view"
      onWheel={({ deltaY, deltaMode }) => state.wheel(deltaMode === WheelEvent.DOM_DELTA_LINE ? deltaY * 24 : deltaY)}
    >
      <PageSurface view={state} />
      <TurnButton to="prev" view={state} />
      <PageText engine={engine} />
      <TurnButton to="next" view={state} />
    </div>
  );
}
