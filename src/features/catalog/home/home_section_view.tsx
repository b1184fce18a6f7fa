/*
 * Draws one section of the home, with the contents chosen by its type. Each case wraps its cards
 * in a `CatalogSection` with a shared title and test id, and its taps lead to the browse page or
 * are left to the cards. The titles in the browse queries are fixed Chinese texts, while button
 * labels and level names are translated here.
 */
import { openBrowse } from '../../../app/routes.tsx';
import { levelName } from '../../../data/catalog/discover_level.ts';
import { LevelCard } from '../../../ui/books/level_card.tsx';
import { GrayActionButton } from '../../../ui/controls/buttons.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import { AuthorAvatar } from '../author_avatar.tsx';
import { CatalogSection } from '../catalog_section.tsx';
import { CategoryGrid } from '../category_grid.tsx';
import { CollectionCard } from '../collection_card.tsx';
import { RankingCard } from '../ranking_card.tsx';
import styles from './home.module.css';
import type { HomeSection } from './home_sections.ts';

export interface HomeSectionViewProps {
  /**
   * Recommendations are excluded because they can be exchanged for other batches, which needs the
   * `HomeState`; the page draws them with `RecommendSection`.
   */
  readonly section: Exclude<HomeSection, { type: 'recommend' }>;
  /**
   * The language the section was loaded for; it goes into the queries, so "More" stays within it.
   */
  readonly lang: string;
}

export function HomeSectionView({ section, lang }: HomeSectionViewProps) {
  const context = useViewContext();
  const { tr } = context;
  // Gives ids such as `home-levels`, from which `CatalogSection` makes the id of its "More"
  // button.
  const frame = { title: section.title, testId: `home-${section.type}` };
  // Each case narrows `section`, so `items` has the element type of that section. A type added to
  // `HomeSection` needs a case here, or the function returns undefined for it.
  switch (section.type) {
    // The card shows the `cefr` code, but the query and the test id use the numeric `level`.
    case 'levels':
      return (
        <CatalogSection {...frame} layout="row" gap={8}>
          {section.items.map((entry, i) => (
            <LevelCard
              key={i}
              code={entry.cefr}
              label={levelName(entry, { english: context.isEnglish })}
              count={entry.count}
              onTap={() => void openBrowse(context, { title: '分级阅读', lang, level: entry.level })}
              testId={`home-level-${entry.level}`}
            />
          ))}
        </CatalogSection>
      );
    // There is no "More" in the header, since each ranking card carries its own action. The cards
    // lie in a pager inside the column.
    case 'rankings':
      return (
        <CatalogSection {...frame} layout="column">
          <div className={styles.pager} data-testid="home-ranking-pager">
            {section.items.map((ranking, i) => (
              <RankingCard
                key={i}
                ranking={ranking}
                lang={lang}
                action={tr('查看榜单', 'View rankings')}
                testId={`home-ranking-${ranking.key}`}
              />
            ))}
          </div>
        </CatalogSection>
      );
    // "More" sends no `collectionId`, so it isn't tied to one collection as a tap on a card is.
    case 'collections':
      return (
        <CatalogSection {...frame} layout="row" more={{ title: '书单', lang }}>
          {section.items.map((collection) => (
            <CollectionCard key={collection.id} collection={collection} lang={lang} look="narrow" />
          ))}
        </CatalogSection>
      );
    case 'authors':
      return (
        <CatalogSection {...frame} layout="row" gap={16} more={{ title: '作者', lang }}>
          {section.items.map((author) => (
            <AuthorAvatar key={author.id} author={author} lang={lang} />
          ))}
        </CatalogSection>
      );
    // The parser keeps at most six categories, so the button below the grid is the way to the
    // rest. Its query names no `category`.
    case 'categories':
      return (
        <CatalogSection {...frame} layout="column">
          <CategoryGrid categories={section.items} lang={lang} />
          <GrayActionButton
            label={tr('全部分类', 'All categories')}
            chevron
            onTap={() => void openBrowse(context, { title: '分类', lang })}
            testId="home-categories-all"
          />
        </CatalogSection>
      );
  }
}
