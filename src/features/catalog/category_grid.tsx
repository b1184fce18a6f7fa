/*
 * Lays out one card for each category, and a tap opens the browse page narrowed to that category
 * and to `lang`. The card shows the translated name, while the browse page is given the name as it
 * came.
 */
import { openBrowse } from '../../app/routes.tsx';
import { ScopedCover } from '../../app/scoped_cover.tsx';
import { catalogCategoryName } from '../../data/catalog/catalog_labels.ts';
import type { DiscoverCategory } from '../../data/catalog/catalog_models.ts';
import { CategoryCard } from '../../ui/books/category_card.tsx';
import { useViewContext } from '../../ui/view_context.ts';
import styles from './catalog.module.css';

export interface CategoryGridProps {
  /**
   * The `id` is the React key, part of the test id and the filter of the query, so it must be
   * unique in the list.
   */
  readonly categories: readonly DiscoverCategory[];
  readonly lang: string | undefined;
}

export function CategoryGrid({ categories, lang }: CategoryGridProps) {
  const context = useViewContext();
  return (
    <div className={styles.categories}>
      {categories.map(({ id, name, count, coverUrl }) => (
        <CategoryCard
          key={id}
          name={catalogCategoryName(context, name)}
          count={count}
          cover={<ScopedCover coverUrl={coverUrl} />}
          onTap={() => void openBrowse(context, { title: name, lang, category: id })}
          testId={`category-${id}`}
        />
      ))}
    </div>
  );
}
