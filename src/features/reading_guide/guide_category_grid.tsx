import type { ReadingGuideBrowsePage } from '../../data/reading_guide/guide_browse_page.ts';
import { CategoryCard } from '../../ui/books/category_card.tsx';
import { useViewContext } from '../../ui/view_context.ts';
import styles from './guide.module.css';
import { guideCategoryName } from './guide_labels.ts';
import { ReadingGuideCover } from './reading_guide_cover.tsx';

export interface GuideCategoryGridProps {
  readonly page: ReadingGuideBrowsePage;
  readonly onCategory: (id: string) => void;
}

/** The genres that have works. */
export function GuideCategoryGrid({ page, onCategory }: GuideCategoryGridProps) {
  const context = useViewContext();
  return (
    <div className={styles.categories}>
      {page.publication.categories.map((category) => {
        const { id } = category;
        const name = guideCategoryName(context, category);
        const count = page.categoryCounts.get(id);
        if (!count) return null;
        const { workId = id, title = name, author = '', imageUrl = '' } = page.categoryCovers.get(id) ?? {};
        return (
          <CategoryCard
            key={id}
            name={name}
            count={count}
            cover={<ReadingGuideCover title={title} author={author} seed={workId} imageUrl={imageUrl} />}
            onTap={() => onCategory(id)}
            testId={`guide-category-${id}`}
          />
        );
      })}
    </div>
  );
}
