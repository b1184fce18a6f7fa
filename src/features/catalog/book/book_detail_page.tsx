/*
 * Chooses between the body for an imported book and the one for a catalogue book, by the key or
 * the library's entry.
 */
import { useState } from 'react';
import { CoreScope } from '../../../app/core_scope.ts';
import { isImportedBook } from '../../../data/records/book_key.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { CatalogBookBody } from './catalog_book_body.tsx';
import { ImportedBookBody } from './imported_book_body.tsx';

export function BookDetailPage({ bookKey }: { readonly bookKey: string }) {
  const { library } = CoreScope.of(useViewContext());
  // Decided once per mount. Removing an imported book takes away its library entry, and a fresh
  // lookup could then switch the open page to the catalogue body.
  const [isImported] = useState(() => isImportedBook(bookKey) || library.byId(bookKey)?.imported);
  return isImported ? <ImportedBookBody id={bookKey} /> : <CatalogBookBody bookId={bookKey} />;
}
