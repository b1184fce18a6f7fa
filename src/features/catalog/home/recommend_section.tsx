/*
 * Shows recommended books in a masonry grid with a button for another batch. The section brings
 * the first books; once the state holds a batch, that batch replaces them. The heading depends on
 * the level in the home data.
 */
import { discoverLevelByValue } from '../../../data/catalog/discover_level.ts';
import { AppLayout } from '../../../ui/app_layout.ts';
import { BookMasonryGrid } from '../../../ui/books/book_masonry_grid.tsx';
import { GrayActionButton } from '../../../ui/controls/buttons.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import { CatalogSection } from '../catalog_section.tsx';
import { DiscoverGridTile } from '../discover_grid_tile.tsx';
import styles from './home.module.css';
import type { HomeSection } from './home_sections.ts';
import type { HomeState } from './home_state.ts';

export interface RecommendSectionProps {
  readonly state: HomeState;
  readonly section: Extract<HomeSection, { type: 'recommend' }>;
  readonly width: number;
}

export function RecommendSection({ state, section: { title, subtitle, items }, width }: RecommendSectionProps) {
  const { tr } = useViewContext();
  // Without a known level cefr is undefined, and the heading falls back to popular beginner books,
  // even if the section has a title.
  const cefr = discoverLevelByValue(state.home?.level)?.cefr;
  // The section's own items count as page 1 until a batch exists.
  const { page, books } = state.batch ?? { page: 1, books: items };
  // With a cefr, the section's title serves the Chinese heading alone; the English one is built
  // from cefr. The page is the key of the grid's wrapper, so a new batch mounts a fresh element
  // instead of updating the old one. Without more to show, the button gets no onTap.
  return (
    <CatalogSection
      title={cefr ? tr(title ?? `适合 ${cefr} 的书`, `Books for ${cefr}`) : tr('热门入门书', 'Popular beginner books')}
      layout="column"
      testId="home-recommend"
    >
      {subtitle && (
        <p className={styles.subtitle}>
          {subtitle === '同档与进阶一档' ? tr(subtitle, 'At your level and the next level') : subtitle}
        </p>
      )}
      <div key={page} className={styles.batch}>
        <BookMasonryGrid columns={AppLayout.bookColumns(width - 32)}>
          {books.map((book) => (
            <DiscoverGridTile key={book.id} book={book} />
          ))}
        </BookMasonryGrid>
      </div>
      <GrayActionButton
        label={tr('换一批', 'Show more')}
        icon="refresh"
        onTap={state.canShowMore ? () => void state.showMore() : undefined}
        testId="home-recommend-refresh"
      />
    </CatalogSection>
  );
}
