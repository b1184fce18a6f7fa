/*
 * Shows one collection: a header card and a row for each of its books, all from a single reply.
 * parseReply merges the two halves of that reply, so that the header can borrow its covers and
 * count from the books.
 */
import { type JsonObject, requireObject } from '../../../common/json_values.ts';
import { parseCollection, parseCollectionBooks } from '../../../data/catalog/catalog_models.ts';
import { EmptyNote } from '../../../ui/pages/empty_note.tsx';
import { PageScaffold } from '../../../ui/pages/page_scaffold.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import { CollectionCard } from '../collection_card.tsx';
import { DiscoverBookRow } from '../discover_book_row.tsx';
import { NothingYet } from '../nothing_yet.tsx';
import styles from './lists.module.css';
import { useCatalogReply } from './use_catalog.ts';

export function CollectionDetailPage({ id, title }: { readonly id: string; readonly title: string }) {
  const { tr } = useViewContext();
  const { value, loading, reload } = useCatalogReply(async (catalog) => parseReply(await catalog.collection(id)));
  // The title handed in by the opener stands in the bar until the reply brings the collection's
  // own.
  return (
    <PageScaffold title={value?.header.title ?? title} wide testId="nav-browse">
      {value ? (
        <>
          <div className={styles.head}>
            <CollectionCard collection={value.header} look="header" />
          </div>
          {value.books.map(({ book, note }) => (
            <DiscoverBookRow key={book.id} book={book} note={note} />
          ))}
          {value.books.length === 0 && <EmptyNote text={tr('暂无书目', 'No books yet')} />}
        </>
      ) : (
        <NothingYet loading={loading} onRetry={reload} />
      )}
    </PageScaffold>
  );
}

/**
 * Joins the collection with its books. The books' own covers win over those of the collection,
 * which serve only when no book has one. A count of 0 gives way to the number of books in the
 * reply: 0 with 12 books shows 12, while 30 with 12 books stays 30.
 */
function parseReply(json: JsonObject) {
  const collection = parseCollection(requireObject(json['collection']));
  const books = parseCollectionBooks(json['books']);
  const ownCovers = books.map(({ book }) => book.coverUrl).filter(Boolean);
  const covers = ownCovers.length > 0 ? ownCovers : collection.covers;
  return { header: { ...collection, count: collection.count || books.length, covers }, books };
}
