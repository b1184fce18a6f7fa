/*
 * Shows the catalogue's front page from one StoreState: the search bar, the languages, the entries
 * and then the sections in the order they came. Choosing a language, pulling to refresh and
 * retrying all lead to the state's load.
 */
import { CoreScope } from '../../../app/core_scope.ts';
import { PageScaffold } from '../../../ui/pages/page_scaffold.tsx';
import { useOwned } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { CatalogSearchBar } from '../catalog_search_bar.tsx';
import { DiscoverLangBar } from '../discover_lang_bar.tsx';
import { NothingYet } from '../nothing_yet.tsx';
import { StoreEntryGrid } from './store_entry_grid.tsx';
import { StoreSectionView } from './store_section_view.tsx';
import { StoreState } from './store_state.ts';

export function DiscoverStorePage() {
  const context = useViewContext();
  const { catalogRepository, learningProfile } = CoreScope.of(context);
  // The state gets the profile as it is at this moment; the factory is passed on and not called
  // here.
  const state = useOwned(() => new StoreState(catalogRepository, learningProfile.current));
  // This value alone decides between the content and NothingYet, which covers both loading and
  // failure, so everything inside the first branch can count on a loaded store.
  const store = state.store.value;
  return (
    <PageScaffold
      title={context.tr('书城', 'Catalog')}
      onRefresh={() => state.load()}
      padding="0 0 24px"
      wide
      testId="nav-store"
    >
      {store ? (
        <>
          <CatalogSearchBar keywords={state.keywords.texts} />
          <DiscoverLangBar
            languages={store.languages}
            selected={state.lang}
            onSelect={(code) => void state.load(code)}
            showAll
          />
          <StoreEntryGrid entries={store.entries} lang={state.queryLang} />
          {store.sections.map((section, i) => (
            <StoreSectionView key={i} section={section} lang={state.queryLang} />
          ))}
        </>
      ) : (
        <NothingYet loading={state.store.loading} onRetry={() => state.load()} />
      )}
    </PageScaffold>
  );
}
