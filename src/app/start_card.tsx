import type { ReactNode } from 'react';
import { entrance } from '../ui/entrance.ts';
import styles from './start_card.module.css';
import { StorageNotice } from './storage_notice.tsx';

export interface StartCardProps {
  readonly title: string;
  readonly testId: string;
  readonly children?: ReactNode;
  readonly actions?: ReactNode;
}

/** What stands before the app: its mark, a few words and what can be done. */
export function StartCard({ title, testId, children, actions }: StartCardProps) {
  return (
    <main className={styles.page}>
      <section className={styles.card} aria-labelledby="start-title" data-testid={testId}>
        <img src="/icon.svg" width={72} height={72} alt="" />
        <h1 {...entrance} id="start-title">
          {title}
        </h1>
        {children}
        <StorageNotice />
        {actions && <div className={styles.actions}>{actions}</div>}
      </section>
    </main>
  );
}
