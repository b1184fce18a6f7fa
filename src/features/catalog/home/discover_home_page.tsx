/*
 * Draws the catalogue's home from a `HomeState` and feeds that state the measured width, which
 * starts the first load. While there is no home it shows a skeleton during loading and an error
 * with a retry after it; the search and language bars stay as long as languages are known. The
 * first time the page is in sight with a home loaded, it offers the onboarding sheet to a learner
 * who hasn't been through it.
 */
import { useEffect, useEffectEvent, useRef } from 'react';
import { CoreScope } from '../../../app/core_scope.ts';
import { discoverLevelByValue } from '../../../data/catalog/discover_level.ts';
import { LevelPill } from '../../../ui/books/level_pill.tsx';
import { ErrorState } from '../../../ui/pages/error_state.tsx';
import { PageScaffold } from '../../../ui/pages/page_scaffold.tsx';
import { WideBody } from '../../../ui/pages/wide_body.tsx';
import { useOwned } from '../../../ui/use_notifier.ts';
import { useWidth } from '../../../ui/use_width.ts';
import { useCovered, useViewContext } from '../../../ui/view_context.ts';
import { CatalogSearchBar } from '../catalog_search_bar.tsx';
import { DiscoverLangBar } from '../discover_lang_bar.tsx';
import { HomeSkeleton } from '../home_skeleton.tsx';
import styles from './home.module.css';
import { HomeSectionView } from './home_section_view.tsx';
import { HomeState } from './home_state.ts';
import { showDiscoverOnboarding } from './onboarding_sheet.tsx';
import { ReadingCard } from './reading_card.tsx';
import { RecommendSection } from './recommend_section.tsx';

/** The first tab of the catalogue edition; `active` while it is the chosen one. */
export function DiscoverHomePage({ active }: { readonly active: boolean }) {
  const context = useViewContext();
  const { tr } = context;
  const scope = CoreScope.of(context);
  const state = useOwned(() => new HomeState(scope));
  const { home, languages } = state;

  // This element is drawn in each state of the page, even with nothing in it yet. Without it there
  // would be no width, and without a width no first load.
  const content = useRef<HTMLDivElement>(null);
  const width = useWidth(content);
  // A hidden tab has no width.
  useEffect(() => void (width > 0 && state.resize(width)), [state, width]);

  // The sheet runs inside `reloadAfter`, so a profile saved there leads to one load and not two.
  // The level pill asks for the level only, the first visit for everything.
  const askLevel = (levelOnly: boolean) =>
    void state.reloadAfter(() => showDiscoverOnboarding(context, languages, scope.learningProfile, { levelOnly }));
  // A ref, since changing it needn't draw the page. It lasts as long as the page is mounted, so a
  // sheet closed without an answer doesn't come back at each return to the tab.
  const offered = useRef(false);
  // An effect event sees the current languages and profile without making them dependencies of the
  // effect below.
  const maybeOnboard = useEffectEvent(() => {
    if (offered.current || scope.learningProfile.onboarded) return;
    // Set before the sheet opens, so that coming into sight again can't open a second one.
    offered.current = true;
    askLevel(false);
  });
  // `useCovered` stands first because a hook must run on each render; behind `&&` it would be
  // skipped while the tab is inactive.
  const inSight = !useCovered() && active && home !== undefined;
  useEffect(() => void (inSight && maybeOnboard()), [inSight]);

  // The language bar follows `state.lang`, which changes at once, while the plain sections take
  // `home.lang`, the language they were loaded for.
  return (
    <PageScaffold onRefresh={() => state.load()} testId="discover-home">
      <WideBody maxWidth={1200}>
        <div ref={content} className={styles.content}>
          {(home || languages.length > 0) && (
            <>
              <CatalogSearchBar keywords={state.keywords.texts} showCatalog />
              {home?.isStoredCopy && (
                <p className={styles.offline} role="status">
                  {tr('网络不可用，显示的是上次的内容', 'Offline. Showing saved content.')}
                </p>
              )}
              <DiscoverLangBar
                languages={languages}
                selected={state.lang}
                onSelect={(code) => void state.selectLang(code)}
                trailing={
                  <LevelPill
                    cefr={discoverLevelByValue(state.level)?.cefr}
                    onTap={() => askLevel(true)}
                    testId="home-level-pill"
                  />
                }
              />
            </>
          )}
          {home && <ReadingCard lang={state.lang} level={state.level} />}
          {home?.sections.map((section, i) =>
            section.type === 'recommend' ? (
              <RecommendSection key={i} state={state} section={section} width={width} />
            ) : (
              <HomeSectionView key={i} section={section} lang={home.lang} />
            ),
          )}
          {!home && state.loading && <HomeSkeleton />}
          {!home && !state.loading && (
            <ErrorState
              message={tr('加载失败，请检查网络', "Couldn't load. Check your connection.")}
              onRetry={() => void state.load()}
              retryTestId="error-retry"
              alone
            />
          )}
        </div>
      </WideBody>
    </PageScaffold>
  );
}
