/*
 * Shows a paged list of authors as avatars. useCatalogList gets two functions, one that asks for a
 * page and one that parses the answer, and returns the list with a reload.
 */
import { parseAuthors } from '../../../data/catalog/catalog_models.ts';
import { PageScaffold } from '../../../ui/pages/page_scaffold.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import { AuthorAvatar } from '../author_avatar.tsx';
import { NothingYet } from '../nothing_yet.tsx';
import { ListEnd } from './list_end.tsx';
import styles from './lists.module.css';
import { useCatalogList } from './use_catalog.ts';

export function AuthorsPage({ lang }: { readonly lang: string | undefined }) {
  const { tr } = useViewContext();
  const { list, reload } = useCatalogList((catalog, page) => catalog.authors(lang ?? '', page), parseAuthors);
  // Before the first load NothingYet stands in for the avatars. ListEnd is below in both cases and
  // reads the same list.
  return (
    <PageScaffold title={tr('作者', 'Author')} wide testId="nav-browse">
      {list.loaded ? (
        <div className={styles.authors}>
          {list.items.map((author) => (
            <AuthorAvatar key={author.id} author={author} lang={lang} />
          ))}
        </div>
      ) : (
        <NothingYet loading={list.loadingFirst} onRetry={reload} />
      )}
      <ListEnd list={list} />
    </PageScaffold>
  );
}
