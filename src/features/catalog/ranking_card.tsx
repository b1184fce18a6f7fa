/*
 * Draws a ranking as a card with its heading and first three books, and opens the full ranking
 * when tapped. The small rank badge is shared with the rankings page and the search page's
 * trending board.
 */
import { openBrowse } from '../../app/routes.tsx';
import { catalogHeading } from '../../data/catalog/catalog_labels.ts';
import type { DiscoverRankingPreview } from '../../data/catalog/catalog_models.ts';
import { Tappable } from '../../ui/controls/tappable.tsx';
import { useViewContext } from '../../ui/view_context.ts';
import styles from './cards.module.css';

/**
 * The key and title of the ranking go into the query that a tap opens, along with lang; action is
 * the label in the card's head, which gets its arrow there.
 */
export interface RankingCardProps {
  readonly ranking: DiscoverRankingPreview;
  readonly lang: string | undefined;
  readonly action: string;
  readonly testId: string;
}

/** The first three of a ranking; leads to all of it. */
export function RankingCard({ ranking: { key, title, books }, lang, action, testId }: RankingCardProps) {
  const context = useViewContext();
  return (
    <Tappable
      className={`${styles.card} ${styles.ranking}`}
      onTap={() => void openBrowse(context, { title, lang, rankingKey: key })}
      testId={testId}
    >
      <div className={styles.rankingHead}>
        <span className={styles.title}>{catalogHeading(context, title)}</span>
        <span className={styles.action}>{action} ›</span>
      </div>
      {books.slice(0, 3).map(({ rank, book }, i) => (
        <div key={i} className={styles.entry}>
          <Rank rank={rank} />
          <span>{book.displayTitle}</span>
        </div>
      ))}
    </Tappable>
  );
}

/**
 * Shows the rank it is given, not the row's position. The number also goes into data-rank, so that
 * styles can tell the ranks apart.
 */
export function Rank({ rank }: { readonly rank: number }) {
  return (
    <span className={styles.rank} data-rank={rank}>
      {rank}
    </span>
  );
}
