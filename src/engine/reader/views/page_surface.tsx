import { useLayoutEffect, useRef } from 'react';
import { pageCanvas } from './page_canvas.ts';
import type { ScreenView } from './page_screen.ts';
import styles from './reader_view.module.css';

/** The place of the canvas in a view. */
export function PageSurface({ view }: { readonly view: ScreenView }) {
  const host = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => pageCanvas().show(host.current!, view), [view]);
  return <div ref={host} className={styles.canvas} />;
}
