/*
 * Draws a section's title and, when `onMore` is given, a button beside it that leads further.
 */
import { useViewContext } from '../view_context.ts';
import styles from './section_header.module.css';

export interface SectionHeaderProps {
  readonly title: string;
  /**
   * Absent: the word for "More" in the reader's language. The arrow follows either, so a label
   * should not bring its own.
   */
  readonly moreLabel?: string;
  /** Without it no link shows. */
  readonly onMore?: (() => void) | undefined;
  readonly moreTestId?: string;
}

export function SectionHeader({ title, moreLabel, onMore, moreTestId }: SectionHeaderProps) {
  const { tr } = useViewContext();
  return (
    <div className={styles.header}>
      <h2>{title}</h2>
      {onMore && (
        <button type="button" onClick={onMore} data-testid={moreTestId}>
          {moreLabel ?? tr('更多', 'More')} ›
        </button>
      )}
    </div>
  );
}
