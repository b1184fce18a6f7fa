/*
 * Shows the home page of the reading guide: the search, the filter pills, the load status and,
 * once the list has a page, the sections with works. The state is built from the repository and
 * the preferences of the app's scope, and its list is loaded after the first render and again when
 * the locale changes. The page's refresh runs the same load.
 */
import { useEffect, useRef } from 'react';
import { AppScope } from '../../../app/app_scope.ts';
import { openFindBooks } from '../../../app/routes.tsx';
import { ReadingGuidePreferences } from '../../../data/reading_guide/reading_guide_preferences.ts';
import type { HttpReadingGuideRepository } from '../../../data/reading_guide/reading_guide_repository.ts';
import { AppLayout } from '../../../ui/app_layout.ts';
import { TextButton } from '../../../ui/controls/buttons.tsx';
import { VunaSearchBar } from '../../../ui/forms/vuna_search_bar.tsx';
import { PageScaffold } from '../../../ui/pages/page_scaffold.tsx';
import { WideBody } from '../../../ui/pages/wide_body.tsx';
import { useOwned } from '../../../ui/use_notifier.ts';
import { useWidth } from '../../../ui/use_width.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import type { GuideLinks } from '../guide_links.ts';
import { readingGuideDeviceLocale } from '../guide_locale.ts';
import { GuideStatus } from '../guide_status.tsx';
import { GuideContinueSection } from './guide_continue_section.tsx';
import { GuideHomeState } from './guide_home_state.ts';
import styles from './home.module.css';
import { HomePills } from './home_pills.tsx';
import { HomeSections } from './home_sections.tsx';

export interface GuideHomeViewProps {
  readonly repository: HttpReadingGuideRepository;
  readonly links: GuideLinks;
}

/** Answers "what shall I read next?" for the reader's level and language. */
export function GuideHomeView({ repository, links }: GuideHomeViewProps) {
  const context = useViewContext();
  const { tr } = context;
  const content = useRef<HTMLDivElement>(null);
  // The state's callback takes off the same 32. The two must stay alike, or a batch might not fill
  // two whole rows of the grid.
  const columns = AppLayout.bookColumns(useWidth(content) - 32);
  const locale = readingGuideDeviceLocale(context);
  // The callback measures the element itself instead of using `columns`, because a closure would
  // keep the value of the render that made it. The first load runs in the effect below, when the
  // ref is already set.
  const state = useOwned(
    () =>
      new GuideHomeState(repository, new ReadingGuidePreferences(AppScope.of(context).preferences), () => ({
        locale: readingGuideDeviceLocale(context),
        columns: AppLayout.bookColumns((content.current?.clientWidth ?? 0) - 32),
      })),
  );
  const { list } = state;
  // `locale` is listed although the state reads it by itself, because its change has to start a
  // new load. The columns are left out, so a new width only lays out the present works afresh.
  // `void` keeps the promise from being taken for the effect's cleanup.
  useEffect(() => void list.loadFirst(), [list, locale]);

  return (
    <PageScaffold onRefresh={() => list.loadFirst()}>
      <WideBody maxWidth={1200}>
        <div ref={content} className={styles.content} data-testid="reading-guide-list">
          <div className={styles.search}>
            <VunaSearchBar
              hints={[tr('搜索推荐书名、作者', 'Search recommended books or authors')]}
              onTap={() => links.browse(state, { autofocus: true })}
              testId="guide-home-search"
            />
            <TextButton
              label={tr('找书', 'Find books')}
              onTap={() => void openFindBooks(context)}
              testId="guide-manual-search"
            />
          </div>
          <HomePills state={state} />
          <GuideStatus list={list} />
          <GuideContinueSection />
          {list.page && <HomeSections state={state} page={list.page} links={links} columns={columns} />}
        </div>
      </WideBody>
    </PageScaffold>
  );
}
