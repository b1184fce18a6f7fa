import type { ReactNode } from 'react';
import styles from './wide_body.module.css';

/** On a wide screen a centred column; on a phone the whole width. */
export function WideBody({ maxWidth, children }: { readonly maxWidth: number; readonly children: ReactNode }) {
  return (
    <div className={styles.around}>
      <div className={styles.body} style={{ '--max-width': `${maxWidth}px` }}>
        {children}
      </div>
    </div>
  );
}
