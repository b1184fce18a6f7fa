/*
 * Turns a browse query into the page for it: browseTarget decides which kind of page the query
 * means, and the matching case hands over just the fields that page takes.
 */
import { type BrowseQuery, browseTarget } from '../../../data/catalog/browse_query.ts';
import { AuthorPage } from './author_page.tsx';
import { AuthorsPage } from './authors_page.tsx';
import { BrowsePage } from './browse_page.tsx';
import { CategoriesPage } from './categories_page.tsx';
import { CollectionDetailPage } from './collection_detail_page.tsx';
import { CollectionsPage } from './collections_page.tsx';
import { RankingsPage } from './rankings_page.tsx';

/** The page that shows what a query asks for. */
export function BrowseTargetPage({ query }: { readonly query: BrowseQuery }) {
  const { title, lang } = query;
  // There is no default case, so a new target of browseTarget needs its own case here. The
  // assertions on collectionId and author rely on browseTarget choosing those targets only when
  // the id is present.
  switch (browseTarget(query)) {
    case 'rankings':
      return <RankingsPage lang={lang} rankingKey={query.rankingKey} />;
    case 'collection':
      return <CollectionDetailPage id={query.collectionId!} title={title} />;
    case 'collections':
      return <CollectionsPage lang={lang} />;
    case 'author':
      return <AuthorPage id={query.author!} lang={lang} name={title} />;
    case 'authors':
      return <AuthorsPage lang={lang} />;
    case 'categories':
      return <CategoriesPage lang={lang} />;
    case 'books':
      return <BrowsePage query={query} />;
  }
}
