import { debugLog, describeError } from '../../common/debug_log.ts';
import type { HttpBookRepository } from '../../data/library/book_repository.ts';
import type { LibraryController } from '../../data/library/library_controller.ts';
import type { ReadingPosition } from '../../data/library/reading_positions.ts';
import type { ShelfBook } from '../../data/library/shelf_book.ts';

/** So long a book waits for the service to say where its reader was, in ms. */
const longestWait = 2000;

export interface PlaceSources {
  readonly library: Pick<LibraryController, 'localOnly' | 'byId' | 'pendingReadingPosition'>;
  readonly bookRepository: Pick<HttpBookRepository, 'getProgress'>;
}

/** Where a book opens: where it was asked to, else at the newest place that this device or the service knows. */
export async function startPlace(
  book: ShelfBook | undefined,
  initialCfi: string | undefined,
  { library, bookRepository }: PlaceSources,
): Promise<ReadingPosition> {
  if (initialCfi || !book) return { cfi: initialCfi ?? '', fraction: 0 };
  // The caller's copy is behind when the book was open until now.
  const { cfi, fraction } = library.byId(book.id) ?? book;
  const { bookId } = book;
  if (library.localOnly || book.imported || bookId === undefined) return { cfi, fraction };
  const pending = library.pendingReadingPosition(bookId);
  if (pending) return pending;
  const atService = await placeAtService(bookId, bookRepository);
  return library.pendingReadingPosition(bookId) ?? atService ?? { cfi, fraction };
}

function placeAtService(
  bookId: string,
  repository: PlaceSources['bookRepository'],
): Promise<ReadingPosition | undefined> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, longestWait, undefined);
    repository
      .getProgress(bookId)
      .then((progress) => resolve(progress && { cfi: progress.cfi, fraction: progress.percent / 100 }))
      .catch((error: unknown) => {
        debugLog(`The service told no position: ${describeError(error)}`);
        resolve(undefined);
      })
      .finally(() => clearTimeout(timer));
  });
}
