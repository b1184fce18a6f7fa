import { useState } from 'react';
import { CoreScope } from '../../../app/core_scope.ts';
import { isImportedBook } from '../../../data/records/book_key.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { CatalogBookBody } from './catalog_book_body.tsx';
import { ImportedBookBody } from './imported_book_body.tsx';

/** One book: a catalogue's by the service's id, an imported one by the library's. */
export function BookDetailPage({ bookId }: { readonly bookId: string }) {
  const { library } = CoreScope.of(useViewContext());
  const [isImported] = useState(() => isImportedBook(bookId) || library.byId(bookId)?.imported);
  return isImported ? <ImportedBookBody id={bookId} /> : <CatalogBookBody bookId={bookId} />;
}
