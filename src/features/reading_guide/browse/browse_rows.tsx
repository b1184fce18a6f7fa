/*
 * Draws what a browse section lists: a grid of categories, rows of authors, or rows of works for
 * the remaining sections. The rows come from state.list, and taps go through links, which receive
 * the state along with what was chosen. When a finished page has nothing to list, NoRows explains
 * it and, among books, offers a way on.
 */
import { memo } from 'react';
import { openFindBooks } from '../../../app/routes.tsx';
import { englishCount } from '../../../common/format/english_count.ts';
import type { GuideItem } from '../../../data/reading_guide/guide_item.ts';
import { BookListRow } from '../../../ui/books/book_list_row.tsx';
import { RatingLine } from '../../../ui/books/rating_line.tsx';
import { TextButton } from '../../../ui/controls/buttons.tsx';
import { EmptyNote } from '../../../ui/pages/empty_note.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import { GuideAuthorRows } from '../authors/guide_author_rows.tsx';
import { GuideCategoryGrid } from '../guide_category_grid.tsx';
import { guideBookStatus, guideEditionName } from '../guide_labels.ts';
import type { GuideLinks } from '../guide_links.ts';
import { localizedDescription, localizedTitle, readingGuideDeviceLocale } from '../guide_locale.ts';
import { NoRecommendations } from '../no_recommendations.tsx';
import { WorkCover } from '../reading_guide_cover.tsx';
import styles from './browse.module.css';
import type { GuideBrowseState } from './guide_browse_state.ts';

export interface BrowseRowsProps {
  readonly state: GuideBrowseState;
  readonly links: GuideLinks;
}

export function BrowseRows({ state, links }: BrowseRowsProps) {
  const context = useViewContext();
  const { tr } = context;
  const { page, loading, items, authors } = state.list;
  // Counts as 0 before the first page arrives, so 0 alone does not mean that the list is empty.
  const total = page?.total ?? 0;
  // Gives the note only once a page is there and nothing is loading; otherwise the result is falsy
  // and draws nothing. This keeps "nothing to show" from flashing up during the first load.
  const emptyIf = (count: number) => page && !loading && count === 0 && <NoRows state={state} links={links} />;

  if (state.section === 'categories') {
    // The falsy result of emptyIf lets the grid through; before the first page both sides are
    // empty and nothing is drawn.
    return (
      emptyIf(total) ||
      (page && <GuideCategoryGrid page={page} onCategory={(category) => links.browse(state, { category })} />)
    );
  }
  if (state.section === 'authors') {
    // The line above the rows gives the total of the whole list, while emptiness is judged by the
    // authors loaded so far.
    return (
      <>
        <p className={styles.count}>{tr(`${total} 位作者`, englishCount(total, 'author'))}</p>
        {emptyIf(authors.length)}
        <GuideAuthorRows authors={authors} onAuthor={(author) => links.browse(state, { author })} />
      </>
    );
  }
  // A query of nothing but spaces becomes empty here and brings up no button for searching
  // elsewhere.
  const query = state.query.trim();
  return (
    <>
      {query && (
        <div className={styles.outside}>
          <TextButton
            label={tr(`去资源站搜索“${query}”`, `Search book sites for “${query}”`)}
            onTap={() => void openFindBooks(context, query)}
            testId="guide-query-external"
          />
        </div>
      )}
      {emptyIf(items.length)}
      {items.map((item) => (
        <WorkRow key={item.id} item={item} state={state} links={links} />
      ))}
    </>
  );
}

/** A further page draws only its own rows. */
const WorkRow = memo(function WorkRow({ item, state, links }: BrowseRowsProps & { readonly item: GuideItem }) {
  // memo compares item, state and links by identity. A change inside the same state object does
  // not redraw a row by itself, so what a row shows should come from its item or from things fixed
  // for the list.
  const context = useViewContext();
  const locale = readingGuideDeviceLocale(context);
  // An original edition goes without a mention; any other has its name added after the status.
  const edition = item.edition === 'original' ? '' : ` · ${guideEditionName(context, item)}`;
  // In a list of one author's works the author is left out of each row, as it would be the same
  // throughout.
  return (
    <BookListRow
      cover={<WorkCover item={item} />}
      title={item.title}
      language={item.language}
      subtitle={localizedTitle(item, locale)}
      author={state.options.author ? undefined : item.author}
      status={<RatingLine text={guideBookStatus(context, item) + edition} />}
      description={localizedDescription(item, locale)}
      onTap={() => links.open(state, item)}
      testId={`guide-item-${item.id}`}
    />
  );
});

/**
 * Picks the note by what could have emptied the list. Sections other than books get a plain note.
 * Books without a chosen author may be filtered too narrowly, so clearing the filters is offered.
 * With an author chosen, the way on is the list of authors.
 */
function NoRows({ state, links }: BrowseRowsProps) {
  const { tr } = useViewContext();
  if (state.section !== 'books') return <EmptyNote testId="guide-empty" text={tr('暂无数据', 'Nothing to show')} />;
  if (!state.options.author) return <NoRecommendations list={state.list} onShowAll={() => state.clearFilters()} />;
  return (
    <EmptyNote testId="guide-empty" text={tr('该作者暂无已收录作品', 'No books by this author yet')}>
      <TextButton
        label={tr('浏览其他作者', 'Browse other authors')}
        onTap={() => links.browse(state, { section: 'authors' })}
        testId="guide-other-authors"
      />
    </EmptyNote>
  );
}
