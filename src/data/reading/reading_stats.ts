import { dayKey } from '../../common/format/format_date.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { asObject, objectsOf, textForm } from '../../common/json_values.ts';
import { sum } from '../../common/sum.ts';
import type { Preferences } from '../../platform/storage/preferences.ts';
import type { LibraryBook } from '../library/library_book.ts';
import { isImportedBook } from '../records/book_key.ts';
import type { SessionManager } from '../session/session_manager.ts';
import { readingMonthByBook, readingTotalsByBook } from './reading_time.ts';

const pageSize = 50;
const mostPages = 40;

/** Asks the service for a page of the account's progress in its books. */
export type ProgressList = (page: {
  readonly status: string;
  readonly page: number;
  readonly size: number;
}) => Promise<JsonObject>;

export interface ReadingOverview {
  readonly readingBooks: number;
  readonly finishedBooks: number;
  readonly totalSeconds: number;
  /** Of the present local month. */
  readonly monthSeconds: number;
}

export interface ReadingStatsServices {
  /** Imported books only, and no question to the service. */
  readonly localOnly: boolean;
  readonly library: { readonly books: readonly LibraryBook[] };
  readonly session: SessionManager;
  readonly progressList: ProgressList;
  readonly preferences: Preferences;
}

/** How many books the reader reads and has read, and for how long. */
export class ReadingStats {
  constructor(private readonly _services: ReadingStatsServices) {}

  async overview(): Promise<ReadingOverview> {
    const { localOnly, library, session, progressList } = this._services;
    const scope = session.localScope;
    const month = dayKey(new Date()).slice(0, 7);
    const totals = [...(await this.bookTotals()).values()];
    const inMonth = this._books(scope.userId, (preferences, owner) => readingMonthByBook(preferences, owner, month));
    const rows = localOnly ? [] : await readAllProgress(progressList).catch(() => []);
    scope.check(session);
    const { finished, reading } = classifyReadingBooks(
      library.books.filter(({ imported }) => imported || !localOnly),
      rows,
    );
    return {
      readingBooks: reading.size,
      finishedBooks: finished.size,
      totalSeconds: sum(totals),
      monthSeconds: sum(inMonth.map(([, seconds]) => seconds)),
    };
  }

  /** All seconds read in each book on this device. */
  async bookTotals(): Promise<ReadonlyMap<string, number>> {
    return new Map(this._books(this._services.session.localScope.userId, readingTotalsByBook));
  }

  private _books<T>(
    owner: string | undefined,
    read: (preferences: Preferences, owner: string) => readonly (readonly [string, T])[],
  ): readonly (readonly [string, T])[] {
    const { localOnly, preferences } = this._services;
    if (owner === undefined) return [];
    return read(preferences, owner).filter(([book]) => book !== '' && (!localOnly || isImportedBook(book)));
  }
}

/** Sorts books into those being read and those finished, by what the library knows and what the service has heard. */
export function classifyReadingBooks(
  books: readonly LibraryBook[],
  rows: readonly JsonObject[],
): { readonly finished: ReadonlySet<string>; readonly reading: ReadonlySet<string> } {
  const finished = new Set<string>();
  const reading = new Set<string>();
  const sort = (book: string, isFinished: boolean, isBegun: boolean) => {
    if (book === '') return;
    if (isFinished) finished.add(book);
    if (isFinished) reading.delete(book);
    else if (isBegun && !finished.has(book)) reading.add(book);
  };
  for (const { id, bookId, finishedAt, fraction } of books) sort(bookId ?? id, finishedAt !== undefined, fraction > 0);
  for (const { book, book_id: bookId, finished_at: finishedAt, percent } of rows) {
    const key = textForm(asObject(book)?.['id'] ?? bookId);
    sort(key, textForm(finishedAt) !== '', typeof percent === 'number' && percent > 0);
  }
  return { finished, reading };
}

/** The whole progress list of the account, as far as it is of a sensible length. */
export async function readAllProgress(fetch: ProgressList): Promise<readonly JsonObject[]> {
  const rows: JsonObject[] = [];
  for (let page = 1; page <= mostPages; page++) {
    const { list, total } = await fetch({ status: 'all', page, size: pageSize });
    const more = objectsOf(list);
    rows.push(...more);
    if (more.length < pageSize || (typeof total === 'number' && rows.length >= total)) break;
  }
  return rows;
}
