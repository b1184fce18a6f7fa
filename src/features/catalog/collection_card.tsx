/*
 * Draws a book collection as a card with its title, description, number of books and a few covers.
 * A tap opens the browse page for that collection, except in the `header` look, which passes no
 * tap handler because it already stands on that page.
 */
import { openBrowse } from '../../app/routes.tsx';
import { ScopedCover } from '../../app/scoped_cover.tsx';
import { englishCount } from '../../common/format/english_count.ts';
import type { DiscoverCollection } from '../../data/catalog/catalog_models.ts';
import { Tappable } from '../../ui/controls/tappable.tsx';
import { useViewContext } from '../../ui/view_context.ts';
import styles from './cards.module.css';

export interface CollectionCardProps {
  readonly collection: DiscoverCollection;
  /**
   * Goes into the browse query unchanged; the card's own text doesn't depend on it.
   */
  readonly lang?: string | undefined;
  /** `narrow` stands in a row that scrolls; `header` heads the list's own page and leads nowhere. */
  readonly look?: 'wide' | 'narrow' | 'header';
}

export function CollectionCard({ collection, lang, look = 'wide' }: CollectionCardProps) {
  const context = useViewContext();
  // No more than three covers are drawn, and fewer if the list is shorter. The index is the key,
  // so one picture may occur twice, and it is also handed to the stylesheet as `--place` (0, 1,
  // 2). An empty description draws no element.
  const { id, title, description, count, covers } = collection;
  return (
    <Tappable
      className={`${styles.card} ${styles.collection} ${look === 'narrow' ? styles.narrow : ''}`}
      onTap={look === 'header' ? undefined : () => void openBrowse(context, { title, lang, collectionId: id })}
      testId={`collection-${id}`}
    >
      <div className={styles.text}>
        <div className={styles.title}>{title}</div>
        {description && <div className={styles.description}>{description}</div>}
        <div className={styles.count}>{context.tr(`${count} 本`, englishCount(count, 'book'))}</div>
      </div>
      <div className={styles.covers} aria-hidden="true">
        {covers.slice(0, 3).map((url, i) => (
          <div key={i} style={{ '--place': i }}>
            <ScopedCover coverUrl={url} />
          </div>
        ))}
      </div>
    </Tappable>
  );
}
