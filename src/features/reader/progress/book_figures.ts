import type { AppScope } from '../../../app/app_scope.ts';
import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import { sum } from '../../../common/sum.ts';
import type { BookmarkStore } from '../../../data/notes/bookmark.ts';
import { ReadingTimeTracker } from '../../../data/reading/reading_time_tracker.ts';

type Services = Pick<AppScope, 'session' | 'preferences' | 'notes' | 'excerpts' | 'vocabRepository'>;

/** How long a book has been read, and how much the reader has left in it; read once, when it is made. */
export class BookFigures extends ChangeNotifier {
  readonly seconds: number = 0;
  /** Bookmarks, excerpts and notes together; none until they are counted. */
  notes: number | undefined;

  constructor(services: Services, bookmarks: BookmarkStore, bookId: string | undefined) {
    super();
    if (bookId === undefined) return;
    this.seconds = ReadingTimeTracker.readTotal(services.preferences, bookId, services.session.localScope.userId);
    void this._count(services, bookmarks, bookId);
  }

  private async _count(services: Services, bookmarks: BookmarkStore, bookId: string): Promise<void> {
    const { session, notes, excerpts, vocabRepository } = services;
    const scope = session.localScope;
    const isOfCatalogue = /^[+-]?\d+$/.test(bookId);
    const lists: readonly Promise<readonly unknown[]>[] = [
      bookmarks.list(bookId),
      isOfCatalogue ? vocabRepository.excerptsForBook(bookId) : excerpts.list(bookId),
      notes.list(bookId),
    ];
    const leaveOut = (error: unknown) => {
      debugLog(`Notes not counted: ${describeError(error)}`);
      return 0;
    };
    const counts = await Promise.all(lists.map((list) => list.then(({ length }) => length, leaveOut)));
    if (!scope.isCurrent(session)) return;
    this.notes = sum(counts);
    this.notifyListeners();
  }
}
