/*
 * Lays out the body of the home page: the current batch of works, then the levels, authors and
 * genres. The works and authors come from the state's list, the level counts and genres from the
 * page passed beside it. One button loads the next batch in place; the other taps leave through
 * `links`, which receives the state so that the next page can start from its language and
 * publication.
 */
import type { ReadingGuideBrowsePage } from '../../../data/reading_guide/guide_browse_page.ts';
import { guideLevels } from '../../../data/reading_guide/reading_guide_preferences.ts';
import { BookGridTile } from '../../../ui/books/book_grid_tile.tsx';
import { BookMasonryGrid } from '../../../ui/books/book_masonry_grid.tsx';
import { LevelCard } from '../../../ui/books/level_card.tsx';
import { GrayActionButton } from '../../../ui/controls/buttons.tsx';
import { SectionHeader } from '../../../ui/pages/section_header.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import { GuideAuthorRows } from '../authors/guide_author_rows.tsx';
import type { GuideBrowseOptions, GuideBrowseSection } from '../browse/guide_browse_state.ts';
import { GuideCategoryGrid } from '../guide_category_grid.tsx';
import { guideBookStatus, guideLevelName } from '../guide_labels.ts';
import type { GuideLinks } from '../guide_links.ts';
import { localizedTitle, readingGuideDeviceLocale } from '../guide_locale.ts';
import { NoRecommendations } from '../no_recommendations.tsx';
import { WorkCover } from '../reading_guide_cover.tsx';
import type { GuideHomeState } from './guide_home_state.ts';
import styles from './home.module.css';

/**
 * Caps the authors shown here; the section's header leads on to the browse page.
 */
const mostAuthors = 6;

export interface HomeSectionsProps {
  readonly state: GuideHomeState;
  /**
   * Passed on its own because `list.page` can be undefined; the home view renders the sections
   * only when it is there.
   */
  readonly page: ReadingGuideBrowsePage;
  readonly links: GuideLinks;
  readonly columns: number;
}

/** A batch of works, and the ways to the others: by level, by author, by genre. */
export function HomeSections({ state, page, links, columns }: HomeSectionsProps) {
  const context = useViewContext();
  const { tr } = context;
  // The level in effect decides the first heading, so it names what the works were asked for: 3
  // gives "Originals for L3", undefined gives "For you".
  const { list, effectiveLevel: level } = state;
  // Called without options, it names no section, level, author or category; the button of the
  // empty note does this.
  const browse = (options?: GuideBrowseOptions) => links.browse(state, options);
  // The one `section` value serves both as test id and as the part of the browse page to open, so
  // a heading and its target stay together.
  const header = (section: GuideBrowseSection, title: string, moreLabel = tr('全部', 'All')) => (
    <div className={styles.header} data-testid={`guide-section-${section}`}>
      <SectionHeader title={title} moreLabel={moreLabel} onMore={() => browse({ section })} />
    </div>
  );

  // An empty batch replaces only the works with a note; levels and genres still show, and a level
  // missing from the counts reads 0. The authors vanish together with their header when there are
  // none. The batch button stays in place but loses its handler while a load runs or when the
  // batch already holds the whole total.
  return (
    <>
      {header(
        'books',
        level ? tr(`适合 L${level} 的原著`, `Originals for L${level}`) : tr('为你推荐', 'For you'),
        tr('查看全部', 'View all'),
      )}
      {list.items.length === 0 ? (
        <NoRecommendations list={list} onShowAll={() => browse()} />
      ) : (
        <div className={styles.batch}>
          <BookMasonryGrid columns={columns}>
            {list.items.map((item) => (
              <div key={item.id} className={styles.tile}>
                <BookGridTile
                  cover={<WorkCover item={item} />}
                  title={item.title}
                  language={item.language}
                  subtitle={localizedTitle(item, readingGuideDeviceLocale(context))}
                  status={guideBookStatus(context, item)}
                  onTap={() => links.open(state, item)}
                  testId={`guide-item-${item.id}`}
                />
              </div>
            ))}
          </BookMasonryGrid>
          <GrayActionButton
            label={tr('换一批', 'Show more')}
            icon="refresh"
            onTap={state.hasOtherBatches ? () => void list.loadNext() : undefined}
            testId="guide-change-batch"
          />
        </div>
      )}

      {header('levels', tr('分级阅读', 'Browse by level'))}
      <div className={styles.levels}>
        {guideLevels.map((value) => (
          <LevelCard
            key={value}
            code={`L${value}`}
            label={guideLevelName(context, value)}
            count={page.levelCounts.get(value) ?? 0}
            onTap={() => browse({ level: value })}
            testId={`guide-level-${value}`}
          />
        ))}
      </div>

      {list.authors.length > 0 && (
        <>
          {header('authors', tr('从作者开始读', 'Browse authors'))}
          <GuideAuthorRows authors={list.authors.slice(0, mostAuthors)} onAuthor={(author) => browse({ author })} />
        </>
      )}

      {header('categories', tr('题材分类', 'Browse genres'))}
      <GuideCategoryGrid page={page} onCategory={(category) => browse({ category })} />
    </>
  );
}
