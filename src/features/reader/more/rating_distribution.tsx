import { englishCount } from '../../../common/format/english_count.ts';
import { sum } from '../../../common/sum.ts';
import type { BookSummary } from '../../../data/catalog/book_summary.ts';
import { LaurelBadge } from '../../../ui/books/laurel_badge.tsx';
import { ratingKinds, ratingLabel } from '../../../ui/books/rating_choice_row.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import styles from './rating_distribution.module.css';

/** How others have rated a book: their verdict, and a bar for each of the three ratings. */
export function RatingDistribution({ book }: { readonly book: BookSummary | undefined }) {
  const context = useViewContext();
  const { tr } = context;
  const { ratingBadge = '', recommendRate, ratingCount = 0 } = book ?? {};
  const badge = ratingBadge.trim();
  const percent = recommendRate === undefined ? undefined : (Math.round(recommendRate * 1000) / 10).toFixed(1);
  const counts = [book?.goodCount, book?.fairCount, book?.poorCount].filter((count) => count !== undefined);
  const isComplete = counts.length === ratingKinds.length;
  const total = sum(counts);
  const unknown = tr('暂无分布', 'No ratings breakdown yet');

  return (
    <div className={styles.distribution}>
      <div className={styles.verdict}>
        {badge ? (
          <LaurelBadge text={badge} size={`min(24px, ${100 / (badge.length + 2)}cqw)`} />
        ) : (
          <strong>
            {percent ? tr(`推荐值 ${percent}%`, `${percent}% recommend`) : tr('评价不足', 'Too few ratings')}
          </strong>
        )}
        <p>{tr(`${ratingCount} 人点评`, englishCount(ratingCount, 'rating'))}</p>
      </div>
      <div className={styles.bars}>
        {ratingKinds.map((kind, index) => {
          const label = ratingLabel(context, kind);
          const share = isComplete && total > 0 ? (counts[index]! / total) * 100 : 0;
          return (
            <div key={kind} className={styles.row}>
              <span aria-hidden="true">{label}</span>
              <span
                className={styles.bar}
                style={{ '--share': `${share}%` }}
                role="meter"
                aria-label={tr(`${label}比例`, `${label} share`)}
                aria-valuenow={Math.round(share)}
                aria-valuetext={isComplete ? `${Math.round(share)}%` : unknown}
                data-testid={`more-rating-bar-${index}`}
              />
            </div>
          );
        })}
        {!isComplete && <p className={styles.unknown}>{unknown}</p>}
      </div>
    </div>
  );
}
