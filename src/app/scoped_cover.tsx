import { BookCover } from '../ui/books/book_cover.tsx';
import { useViewContext } from '../ui/view_context.ts';
import { CoreScope } from './core_scope.ts';

/** The cover beside a book's title, from the device or from the service. It fills its place. */
export function ScopedCover({ coverUrl, title = '' }: { readonly coverUrl: string; readonly title?: string }) {
  const { resolveUrl, authHeaders } = CoreScope.of(useViewContext()).bookRepository;
  return <BookCover {...{ coverUrl, title }} author="" wordless resolver={resolveUrl} headers={authHeaders} />;
}
