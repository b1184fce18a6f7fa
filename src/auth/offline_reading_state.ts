import { ChangeNotifier } from '../common/change_notifier.ts';
import { debugLog, describeError } from '../common/debug_log.ts';
import { FormatError } from '../common/errors.ts';
import type { BookFile } from '../data/import/book_file.ts';
import type { ExternalBookIntake } from '../data/import/external_book_intake.ts';
import { inspectBookImportAsync, prepareBookImportAsync, unwrapBookArchiveAsync } from '../data/import/import_worker.ts';
import type { PreparedBookImport } from '../data/import/prepare_book_import.ts';

const unreadable = '无法读取文件，请重新打开或选择文件';

/** Makes books of local files and shows them one at a time: picked ones, and those that other apps hand over. */
export class OfflineReadingState extends ChangeNotifier {
  private _isReading = false;
  private _isShowing = false;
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

  /** Does nothing while another book is being read. */
  async open(read: () => Promise<BookFile>): Promise<void> {
    if (this._isReading || this._isShowing) return;
    this._set(true, undefined);
    try {
      const file = await unwrapBookArchiveAsync(await read());
      const book = await prepareBookImportAsync({ ...file, preview: await inspectBookImportAsync(file) });
      this._isShowing = !this.disposed;
      this._set(false, undefined);
      if (this._isShowing) await this._show(book);
    } catch (error) {
      debugLog(`The file was not opened: ${describeError(error)}`);
      this._set(false, error instanceof FormatError ? error.message : unreadable);
    }
    this._isShowing = false;
    this._takeNext();
  }

  override dispose(): void {
    this._intake.removeListener(this._takeNext);
    super.dispose();
  }

  private async _receive(): Promise<void> {
    if (this.disposed || this._isReading || this._isShowing) return;
    const file = this._intake.takeNext();
    if (!file) return;
    await this.open(async () => ({ bytes: await file.readBytes(), fileName: file.name }));
    await this._intake.discard(file);
  }

  private _set(isReading: boolean, failure: string | undefined): void {
    this._isReading = isReading;
    this._failure = failure;
    this.notifyListeners();
  }
}
