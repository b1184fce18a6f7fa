/*
 * Draws one parsed store section, choosing by its type between a ranking card, a column of
 * collections, a row of books and a grid of categories. The section brings its own items and
 * title, while lang comes from the page and is passed on to the cards and browse links, so that
 * they keep to the store's language. Books in a row go through RowTile, which fits the width to
 * the cover.
 */
import { CoreScope } from '../../../app/core_scope.ts';
import { openBrowse } from '../../../app/routes.tsx';
import type { BookSummary } from '../../../data/catalog/book_summary.ts';
import { catalogCategoryName } from '../../../data/catalog/catalog_labels.ts';
import { coverAspectRatios } from '../../../ui/books/cover_aspect_ratios.ts';
import { useSelected } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { CatalogSection } from '../catalog_section.tsx';
import { CollectionCard } from '../collection_card.tsx';
import { DiscoverGridTile } from '../discover_grid_tile.tsx';
import { RankingCard } from '../ranking_card.tsx';
import styles from './store.module.css';
import type { StoreSection } from './store_sections.ts';

/**
 * About 137.14. A cover with the ratio 0.7 thus comes out 96 wide in RowTile, and a square one
 * 137.14 wide.
 */
const coverHeight = 96 / 0.7;

export interface StoreSectionViewProps {
  readonly section: StoreSection;
  readonly lang: string | undefined;
}

export function StoreSectionView({ section, lang }: StoreSectionViewProps) {
  const context = useViewContext();
  const { tr } = context;
  const { title } = section;
  // There is no default: the cases match the types that parseStoreSection returns. A type added
  // there needs a case here, or this function returns undefined for it.
  switch (section.type) {
    case 'ranking':
      return (
        <div className={styles.ranking}>
          <RankingCard
            ranking={{ key: section.rankingKey, title, books: section.items }}
            lang={lang}
            action={section.key === 'rankings' ? tr('查看更多', 'See more') : tr('查看榜单', 'View ranking')}
            testId={`store-ranking-${section.rankingKey}`}
          />
        </div>
      );
    // "More" leads to the fixed title 书单, whatever the section itself is called.
    case 'collection_feature':
      return (
        <CatalogSection title={title} more={{ title: '书单', lang }} layout="column" testId="store-collections">
          {section.items.map((collection) => (
            <CollectionCard key={collection.id} collection={collection} lang={lang} />
          ))}
        </CatalogSection>
      );
    // The parser has prepared the query for "More" but is not given the store's language, so lang
    // joins it here.
    case 'book_row':
      return (
        <CatalogSection title={title} more={{ ...section.more, lang }} layout="row" testId={`store-${section.key}`}>
          {section.items.map((book) => (
            <RowTile key={book.id} book={book} />
          ))}
        </CatalogSection>
      );
    // A tap on a child browses by the child's id under the root's title. The buttons are keyed by
    // their index, so children that share an id don't clash.
    case 'category_grid':
      return (
        <CatalogSection title={title} layout="column" testId="store-categories">
          {section.items.map((root) => (
            <div key={root.id} className={styles.category}>
              <h3>{catalogCategoryName(context, root.name)}</h3>
              {root.children.map(({ id, name }, i) => (
                <button
                  key={i}
                  type="button"
                  data-testid={`store-category-${id}`}
                  onClick={() => void openBrowse(context, { title: root.name, lang, category: id })}
                >
                  {catalogCategoryName(context, name)}
                </button>
              ))}
            </div>
          ))}
        </CatalogSection>
      );
  }
}

/** All covers of a row are equally high, whatever their shape. */
function RowTile({ book }: { readonly book: BookSummary }) {
  const { resolveUrl } = CoreScope.of(useViewContext()).bookRepository;
  const ratio = useSelected(coverAspectRatios, () => coverAspectRatios.of(book.coverUrl, resolveUrl));
  return (
    <div className={styles.tile} style={{ width: ratio * coverHeight }}>
      <DiscoverGridTile book={book} />
    </div>
  );
}
