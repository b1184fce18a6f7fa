import { ChangeNotifier } from '../common/change_notifier.ts';
import { debugLog, describeError } from '../common/debug_log.ts';
import { FormatError } from '../common/errors.ts';
import type { BookFile } from '../data/import/book_file.ts';
import type { ExternalBookIntake } from '../data/import/external_book_intake.ts';
import {
  inspectBookImportAsync,
  prepareBookImportAsync,
  unwrapBookArchiveAsync,
} from '../data/import/import_worker.ts';
import type { PreparedBookImport } from '../data/import/prepare_book_import.ts';

const unreadable = '无法读取文件，请重新打开或选择文件';

/** Makes books of local files and shows them one at a time: picked ones, and those that other apps hand over. */
export class OfflineReadingState extends ChangeNotifier {
  /** One book at a time, from its file to the end of reading. */
  private _isBusy = false;
  private _isReading = false;
  private _failure: string | undefined;
  private readonly _takeNext = () => void this._receive();

  constructor(
    private readonly _intake: ExternalBookIntake,
    /** Resolves when the reader has closed the book. */
    private readonly _show: (book: PreparedBookImport) => Promise<unknown>,
  ) {
    super();
    _intake.addListener(this._takeNext);
    void _intake.start().then(this._takeNext);
  }

  /** A file is being made a book. */
  get isReading(): boolean {
    return this._isReading;
  }

  /** An import's message; `bookImportErrorText` has its English text. */
  get failure(): string | undefined {
    return this._failure;
  }

  /** Does nothing while there is another book. */
  async open(file: BookFile): Promise<void> {
    if (this._isBusy) return;
    this._isBusy = true;
    await this._showBook(async () => file);
    this._isBusy = false;
    this._takeNext();
  }

  override dispose(): void {
    this._intake.removeListener(this._takeNext);
    super.dispose();
  }

  private async _receive(): Promise<void> {
    if (this.disposed || this._isBusy || this._intake.pendingCount === 0) return;
    this._isBusy = true;
    const file = this._intake.takeNext()!;
    await this._showBook(async () => ({ bytes: await file.readBytes(), fileName: file.name }));
    await this._intake.discard(file);
    this._isBusy = false;
    this._takeNext();
  }

  private async _showBook(read: () => Promise<BookFile>): Promise<void> {
    this._set(true, undefined);
    try {
      const file = await unwrapBookArchiveAsync(await read());
      const book = await prepareBookImportAsync({ ...file, preview: await inspectBookImportAsync(file) });
      this._set(false, undefined);
      if (!this.disposed) await this._show(book);
    } catch (error) {
      debugLog(`The file was not opened: ${describeError(error)}`);
      this._set(false, error instanceof FormatError ? error.message : unreadable);
    }
  }

  private _set(isReading: boolean, failure: string | undefined): void {
    this._isReading = isReading;
    this._failure = failure;
    this.notifyListeners();
  }
}
