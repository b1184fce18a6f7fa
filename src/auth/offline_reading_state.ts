import { ChangeNotifier } from '../common/change_notifier.ts';
import { debugLog, describeError } from '../common/debug_log.ts';
import { FormatError } from '../common/errors.ts';
import type { BookFile } from '../data/import/book_file.ts';
import { inspectBookImportAsync, prepareBookImportAsync, unwrapBookArchiveAsync } from '../data/import/import_worker.ts';
import type { PreparedBookImport } from '../data/import/prepare_book_import.ts';

const unreadable = '无法读取文件，请重新打开或选择文件';

/** Takes local files one at a time and makes books of them. Nothing is stored. */
export class OfflineReadingState extends ChangeNotifier {
  private _isBusy = false;
  private _failure: string | undefined;

  get isBusy(): boolean {
    return this._isBusy;
  }

  /** An import's message; `bookImportErrorText` has its English text. */
  get failure(): string | undefined {
    return this._failure;
  }

  /** Undefined when there is no book in the file, or another one is being read. */
  async read(choose: () => Promise<BookFile | undefined>): Promise<PreparedBookImport | undefined> {
    if (this._isBusy) return undefined;
    this._set(true, undefined);
    try {
      const chosen = await choose();
      const file = chosen && (await unwrapBookArchiveAsync(chosen));
      const book = file && (await prepareBookImportAsync({ ...file, preview: await inspectBookImportAsync(file) }));
      this._set(false, undefined);
      return book;
    } catch (error) {
      debugLog(`The file was not opened: ${describeError(error)}`);
      this._set(false, error instanceof FormatError ? error.message : unreadable);
      return undefined;
    }
  }

  private _set(isBusy: boolean, failure: string | undefined): void {
    this._isBusy = isBusy;
    this._failure = failure;
    this.notifyListeners();
  }
}
