import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react';
import { useOwned } from '../../../common/use_notifier.ts';
import { useViewContext } from '../../../common/view_context.ts';
import type { ReaderEngine } from '../reader_engine.ts';
import { pageCanvas } from './page_canvas.ts';
import type { ScreenView } from './page_screen.ts';
import styles from './reader_view.module.css';
import type { ReaderViewHost } from './reader_view_host.ts';
import { ReaderViewState } from './reader_view_state.ts';

export interface ReaderViewProps {
  readonly engine: ReaderEngine;
  /** Leaves the reader; absent: the page around the view closes. */
  readonly onExit?: () => void;
}

/** Shows an open book's pages and turns them. Fills what lies around it. Needs the text library. */
export function ReaderView({ engine, onExit }: ReaderViewProps) {
  const context = useViewContext();
  const host: ReaderViewHost = {
    exit: onExit ?? (() => context.navigator.back()),
    showFootnote: () => {},
    hasEndPage: false,
  };
  const latest = useRef(host);
  useLayoutEffect(() => {
    latest.current = host;
  });
  const state = useOwned(() => new ReaderViewState(engine, pageCanvas(), latest));
  const area = useRef<HTMLDivElement>(null);

  useEffect(() => {
    const element = area.current!;
    const { gestures } = state;
    const ending = new AbortController();
    const { signal } = ending;
    const pointOf = (event: PointerEvent) => {
      const { left, top } = element.getBoundingClientRect();
      const position = { x: event.clientX - left, y: event.clientY - top };
      return { pointer: event.pointerId, position, time: event.timeStamp };
    };
    element.addEventListener(
      'pointerdown',
      (event) => {
        if (event.button !== 0) return;
        (event.target as Element).setPointerCapture(event.pointerId);
        gestures.down(pointOf(event));
      },
      { signal },
    );
    element.addEventListener('pointermove', (event) => gestures.move(pointOf(event)), { signal });
    element.addEventListener('pointerup', (event) => gestures.up(pointOf(event)), { signal });
    element.addEventListener('pointercancel', (event) => gestures.cancel(event.pointerId), { signal });
    element.addEventListener('lostpointercapture', (event) => gestures.cancel(event.pointerId), { signal });
    return () => ending.abort();
  }, [state]);

  return (
    <div ref={area} className={styles.view} data-testid="reader-view">
      <PageSurface view={state} />
    </div>
  );
}

/** The place of the canvas. */
function PageSurface({ view }: { readonly view: ScreenView }): ReactNode {
  const host = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => pageCanvas().show(host.current!, view), [view]);
  return <div ref={host} className={styles.canvas} />;
}
