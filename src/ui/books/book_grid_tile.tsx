import type { ReactNode } from 'react';
import { Tappable } from '../controls/tappable.tsx';
import { useSelected } from '../use_notifier.ts';
import styles from './book_grid_tile.module.css';
import { coverAspectRatios, type CoverResolver } from './cover_aspect_ratios.ts';

export interface BookGridTileProps {
  readonly cover: ReactNode;
  readonly title: string;
  /** The title's, for screen readers; absent where nobody knows it. */
  readonly language?: string;
  /** Absent: two. */
  readonly titleLines?: number;
  readonly subtitle?: string;
  readonly status?: string;
  /** The tile takes the measured shape of this cover. */
  readonly coverUrl?: string;
  readonly resolver?: CoverResolver | undefined;
  /** Absent while books aren't being selected. */
  readonly selected?: boolean | undefined;
  readonly onTap?: () => void;
  readonly onLongPress?: () => void;
  readonly testId?: string;
}

/** A book in a grid: its cover, and below it what fits to tell about it. */
export function BookGridTile(props: BookGridTileProps) {
  const { cover, title, subtitle, status, coverUrl = '', resolver, selected, onTap, onLongPress, testId } = props;
  const aspectRatio = useSelected(coverAspectRatios, () => coverAspectRatios.of(coverUrl, resolver));
  return (
    <Tappable className={styles.tile} pressed={selected} onTap={onTap} onLongPress={onLongPress} testId={testId}>
      {/* All that a cover tells stands below it too. */}
      <div className={styles.cover} aria-hidden="true" style={{ aspectRatio }}>
        {cover}
      </div>
      {title && (
        <div className={styles.title} lang={props.language} style={{ WebkitLineClamp: props.titleLines }}>
          {title}
        </div>
      )}
      {subtitle && <div className={styles.detail}>{subtitle}</div>}
      {status && <div className={styles.detail}>{status}</div>}
    </Tappable>
  );
}
