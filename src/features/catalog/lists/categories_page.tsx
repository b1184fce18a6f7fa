/*
 * Shows a language's categories as a grid, from a single reply. Refreshing the page and retrying
 * after a failure run the same reload, and NothingYet fills the page while there is no value.
 */
import { parseCategories } from '../../../data/catalog/catalog_models.ts';
import { PageScaffold } from '../../../ui/pages/page_scaffold.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import { CategoryGrid } from '../category_grid.tsx';
import { NothingYet } from '../nothing_yet.tsx';
import styles from './lists.module.css';
import { useCatalogReply } from './use_catalog.ts';

export function CategoriesPage({ lang }: { readonly lang: string | undefined }) {
  const { tr } = useViewContext();
  // An absent language is sent as an empty string. Categories whose count is below 1 are dropped
  // before they reach the grid.
  const { value, loading, reload } = useCatalogReply(async (catalog) =>
    parseCategories(await catalog.categories(lang ?? '')).filter(({ count }) => count >= 1),
  );
  return (
    <PageScaffold title={tr('分类', 'Categories')} onRefresh={reload} wide testId="nav-browse">
      {value ? (
        <div className={styles.cards}>
          <CategoryGrid categories={value} lang={lang} />
        </div>
      ) : (
        <NothingYet loading={loading} onRetry={reload} />
      )}
    </PageScaffold>
  );
}
