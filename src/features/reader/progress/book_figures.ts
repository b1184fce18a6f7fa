import type { AppScope } from '../../../app/app_scope.ts';
import { Endings } from '../../../common/async/endings.ts';
import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import { sum } from '../../../common/sum.ts';
import { ownBookmarkStore } from '../../../data/notes/resolve_bookmark_store.ts';
import { ReadingTimeTracker } from '../../../data/reading/reading_time_tracker.ts';
import { listExcerpts } from '../../../data/vocab/book_excerpts.ts';
import type { OpenReading } from '../open_reading.ts';

/** How long a book has been read, and how much the reader has left in it; read once, when it is made. */
export class BookFigures extends ChangeNotifier {
  readonly seconds: number = 0;
  /** Bookmarks, excerpts and notes together; none until they are counted. */
  notes: number | undefined;

  constructor(reading: OpenReading, scope: AppScope) {
    super();
    if (!reading.book) return;
    this.seconds = ReadingTimeTracker.readTotal(scope.preferences, reading.bookKey, scope.session.localScope.userId);
    void this._count(reading, scope);
  }

  private async _count(reading: OpenReading, scope: AppScope): Promise<void> {
    const { bookKey } = reading;
    const endings = new Endings();
    const lists: readonly Promise<readonly unknown[]>[] = [
      ownBookmarkStore(endings, bookKey, scope).list(bookKey),
      listExcerpts(scope, bookKey),
      scope.notes.list(bookKey),
    ];
    const counts = await Promise.all(lists.map((list) => list.then(({ length }) => length, leaveOut)));
    endings.dispose();
    if (!reading.isCurrent()) return;
    this.notes = sum(counts);
    this.notifyListeners();
  }
}

function leaveOut(error: unknown): number {
  debugLog(`Notes not counted: ${describeError(error)}`);
  return 0;
}
