/*
 * Shows the book lists as cards, page after page: useCatalogList starts the first page, and
 * ListEnd asks for further ones as the reader nears the end.
 */
import { parseCollections } from '../../../data/catalog/catalog_models.ts';
import { PageScaffold } from '../../../ui/pages/page_scaffold.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import { CollectionCard } from '../collection_card.tsx';
import { NothingYet } from '../nothing_yet.tsx';
import { ListEnd } from './list_end.tsx';
import styles from './lists.module.css';
import { useCatalogList } from './use_catalog.ts';

export function CollectionsPage({ lang }: { readonly lang: string | undefined }) {
  const { tr } = useViewContext();
  const { list, reload } = useCatalogList((catalog, page) => catalog.collections(lang ?? '', page), parseCollections);
  // What counts is whether the list has loaded, not whether it has items: a loaded list without
  // items gets neither the skeleton nor the retry, which are kept for a first page that hasn't
  // come.
  return (
    <PageScaffold title={tr('书单', 'Book lists')} wide testId="nav-browse">
      {list.loaded ? (
        <div className={styles.cards}>
          {list.items.map((collection) => (
            <CollectionCard key={collection.id} collection={collection} lang={lang} />
          ))}
        </div>
      ) : (
        <NothingYet loading={list.loadingFirst} onRetry={reload} />
      )}
      <ListEnd list={list} />
    </PageScaffold>
  );
}
