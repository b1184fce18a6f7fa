import { AppScope } from '../../app/app_scope.ts';
import { PlainReaderPage } from '../../app/routes.tsx';
import { debugLog, describeError } from '../../common/debug_log.ts';
import type { ShelfBook } from '../../data/library/shelf_book.ts';
import { LocationsCache } from '../../engine/reader/caches/locations_cache.ts';
import { WholeBookPagesCache } from '../../engine/reader/caches/whole_book_pages_cache.ts';
import type { ViewContext } from '../../ui/view_context.ts';

/** Opens a book of the device where its reader left it, and keeps the place from then on. */
export function openBook(context: ViewContext, { id, title, lang, relPath, cfi, fraction }: ShelfBook): void {
  const { files, preferences, records, library } = AppScope.of(context);
  const book = {
    key: id,
    fileName: title,
    language: lang,
    read: () => files.read('documents', relPath),
    place: { initialCfi: cfi, initialFraction: fraction },
  };
  const options = {
    stores: {
      locationsCache: new LocationsCache(records),
      pagesCache: new WholeBookPagesCache(preferences),
    },
    onMoved: (place: { readonly cfi: string; readonly fraction: number }) => {
      library.updateProgress(id, place.cfi, place.fraction).catch((error: unknown) => {
        debugLog(`A position was not kept: ${describeError(error)}`);
      });
    },
  };
  void context.navigator.push('/reader', () => <PlainReaderPage book={book} options={options} />);
}
