import type { CoreScope } from '../../app/core_scope.ts';
import { ChangeNotifier } from '../../common/change_notifier.ts';
import type { LibraryBook } from '../../data/library/library_book.ts';

export function needsDownload({ imported, downloaded }: LibraryBook): boolean {
  return !imported && !downloaded;
}

/** The catalogue's books that one page is bringing onto the device, each once however often it is asked for. */
export class ShelfDownloads extends ChangeNotifier {
  private readonly _running = new Map<string, Promise<LibraryBook>>();
  private readonly _progress = new Map<string, number>();

  constructor(private readonly _scope: Pick<CoreScope, 'library' | 'bookRepository'>) {
    super();
  }

  /** From 0 to 1; none for a book that isn't on its way. */
  progressOf(bookId: string | undefined): number | undefined {
    return bookId === undefined ? undefined : this._progress.get(bookId);
  }

  fetch(bookId: string): Promise<LibraryBook> {
    const download = this._running.get(bookId) ?? this._download(bookId);
    this._running.set(bookId, download);
    return download;
  }

  private async _download(bookId: string): Promise<LibraryBook> {
    const { library, bookRepository } = this._scope;
    const onProgress = (fraction: number) => {
      this._progress.set(bookId, fraction);
      this.notifyListeners();
    };
    onProgress(0);
    try {
      return await library.ensureDownloaded(await bookRepository.getBook(bookId), bookRepository, { onProgress });
    } finally {
      this._running.delete(bookId);
      this._progress.delete(bookId);
      this.notifyListeners();
    }
  }
}
