/*
 * Draws one browse list of books, authors, genres or levels: title, search field, filters, rows
 * and the end of the list. The component owns a browse state, starts its first load in an effect,
 * and draws from that state and the list inside it. Search and filters act on the state, which
 * reloads; nearing the end of the rows asks the list for its next page. After a failed page this
 * stops until the reader taps to try again.
 */
import { useEffect, useRef } from 'react';
import { openFindBooks } from '../../../app/routes.tsx';
import type { HttpReadingGuideRepository } from '../../../data/reading_guide/reading_guide_repository.ts';
import { IconButton, TextButton } from '../../../ui/controls/buttons.tsx';
import { entrance } from '../../../ui/entrance.ts';
import type { TextElement } from '../../../ui/forms/text_input.tsx';
import { VunaSearchField } from '../../../ui/forms/vuna_search_field.tsx';
import { useFreshScroller } from '../../../ui/lists/use_fresh_scroller.ts';
import { useNearEnd } from '../../../ui/lists/use_near_end.ts';
import { LoadingRow } from '../../../ui/pages/loading_row.tsx';
import { PageScaffold } from '../../../ui/pages/page_scaffold.tsx';
import { WideBody } from '../../../ui/pages/wide_body.tsx';
import { useOwned } from '../../../ui/use_notifier.ts';
import { useViewContext, type ViewContext } from '../../../ui/view_context.ts';
import { GuideAuthorIntroduction } from '../authors/guide_author_introduction.tsx';
import { guideCategoryName } from '../guide_labels.ts';
import type { GuideLinks } from '../guide_links.ts';
import { readingGuideDeviceLocale } from '../guide_locale.ts';
import { GuideStatus } from '../guide_status.tsx';
import styles from './browse.module.css';
import { BrowseFilters } from './browse_filters.tsx';
import { BrowseRows } from './browse_rows.tsx';
import { type GuideBrowseOptions, GuideBrowseState, type GuideOpener } from './guide_browse_state.ts';

export interface GuideBrowseViewProps {
  readonly repository: HttpReadingGuideRepository;
  readonly links: GuideLinks;
  readonly options: GuideBrowseOptions;
  readonly opener: GuideOpener;
}

export function GuideBrowseView({ repository, links, options, opener }: GuideBrowseViewProps) {
  const context = useViewContext();
  const { tr } = context;
  // Read during rendering so that the effect below can depend on it; the state asks for the locale
  // itself, through the function it is given.
  const locale = readingGuideDeviceLocale(context);
  // The locale is passed as a function because the state calls it for each page query, not once
  // when it is built.
  const state = useOwned(
    () => new GuideBrowseState(repository, options, opener, () => readingGuideDeviceLocale(context)),
  );
  const { list, section } = state;
  const { author } = options;
  // The identity changes when the list starts over under a new publication, and the scroller is
  // tied to it, so the reader doesn't stay deep in rows that are gone.
  const scroller = useFreshScroller(list.identity);
  // Loads the first page, and loads it again when the locale changes, since the locale is part of
  // the query.
  useEffect(() => void state.refresh(), [state, locale]);
  // Looked at anew after each first page too: whoever reached the end meanwhile doesn't scroll again.
  const end = useNearEnd(() => list.loadMoreFailed || list.loadNext(), list.loading || list.page);

  // Authors are looked up by id in the list's publication, so the introduction is missing until a
  // publication is there, and for an author without a profile.
  const profile = author && list.publication?.authors.get(author.id);
  // Filters are left out for one author's works, whose query ignores them, and for the author and
  // genre lists. The near-end check skips a list whose last page failed, so the button at the
  // bottom is the way to resume; without that check a lost connection would be asked again and
  // again.
  return (
    <PageScaffold
      title={browseTitle(context, state)}
      titleBlock={author && <AuthorTitle name={author.name} />}
      barBottom={
        <>
          {state.hasSearch && <BrowseSearch state={state} />}
          {!author && (section === 'books' || section === 'levels') && <BrowseFilters state={state} />}
        </>
      }
      scroller={scroller}
      onRefresh={state.refresh}
    >
      <WideBody maxWidth={1200}>
        <div data-testid="reading-guide-list">
          <GuideStatus list={list} />
          {profile && <GuideAuthorIntroduction profile={profile} />}
          <BrowseRows state={state} links={links} />
          <div ref={end} className={styles.end}>
            {list.loadingMore && <LoadingRow />}
            {list.loadMoreFailed && (
              <TextButton
                label={tr('加载失败，点此重试', "Couldn't load. Tap to try again.")}
                onTap={() => void list.loadNext()}
              />
            )}
          </div>
        </div>
      </WideBody>
    </PageScaffold>
  );
}

/**
 * The order of the checks decides. A fixed section comes first, then the category, then a list
 * opened as a search, then the level. With a category and level 3 both set, the title is the
 * genre's name; with the level alone it is "L3 reading".
 */
function browseTitle(context: ViewContext, { section, filters, options, list }: GuideBrowseState): string {
  const { tr } = context;
  if (section === 'levels') return tr('分级阅读', 'Browse by level');
  if (section === 'authors') return tr('按作者找书', 'Find books by author');
  if (section === 'categories') return tr('题材分类', 'Browse genres');
  // Uses the current filters rather than the options, so the title follows a change of genre.
  // While the publication is not loaded, or has no such category, a general title stands in.
  if (filters.category) {
    const category = list.publication?.categories.find(({ id }) => id === filters.category);
    return category ? guideCategoryName(context, category) : tr('原著书目', 'Original books');
  }
  if (options.autofocus) return tr('搜索原著', 'Search originals');
  return filters.level ? tr(`L${filters.level} 阅读`, `L${filters.level} reading`) : tr('全部原著', 'All originals');
}

/**
 * The search button leaves this list: it opens the book search page with the author's name filled
 * in.
 */
function AuthorTitle({ name }: { readonly name: string }) {
  const context = useViewContext();
  return (
    <div className={styles.author}>
      <h1 {...entrance} data-testid="guide-author-name">
        {name}
      </h1>
      <IconButton
        icon="search"
        size={20}
        tooltip={context.tr(`用“${name}”搜索作品`, `Search for books by ${name}`)}
        label={context.tr(`用作者名“${name}”搜索作品`, `Search for books by ${name}`)}
        onTap={() => void openFindBooks(context, name)}
        testId="guide-author-search"
      />
    </div>
  );
}

/**
 * The text lives in the browse state, not here, so clearing the filters also empties the field.
 * The hint differs because the author list finds authors only.
 */
function BrowseSearch({ state }: { readonly state: GuideBrowseState }) {
  const { tr } = useViewContext();
  const input = useRef<TextElement>(null);
  return (
    <div className={styles.search}>
      <VunaSearchField
        value={state.query}
        hint={
          state.section === 'authors'
            ? tr('搜索作者', 'Search authors')
            : tr('搜索书名、作者', 'Search books or authors')
        }
        inputRef={input}
        autoFocus={state.options.autofocus}
        onChange={(text) => state.changeQuery(text)}
        onSubmit={() => {
          // Gives up the focus, so an on-screen keyboard no longer covers the results. The submit
          // then cuts the typing pause short, or does nothing if the text was already sent.
          input.current?.blur();
          state.submitQuery();
        }}
        testId="guide-search"
        clearTestId="search-field-clear"
      />
    </div>
  );
}
