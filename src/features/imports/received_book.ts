import { ChangeNotifier } from '../../common/change_notifier.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import { FormatError } from '../../common/errors.ts';
import type { BookFile } from '../../data/import/book_file.ts';
import type { IncomingBookFile } from '../../data/import/external_book_intake.ts';
import type { BookImportPreview } from '../../data/import/inspect_book_import.ts';
import type { ShelfBook } from '../../data/library/shelf_book.ts';
import { examineFile, whileCurrent } from './examine_file.ts';
import type { BookDetails } from './import_confirmation.tsx';
import { type ImportServices, storeImportedBook } from './import_digests.ts';

export interface SavedBook {
  readonly book: ShelfBook;
  /** It was in the library already. */
  readonly existing: boolean;
  readonly fileName: string;
}

type Ask = (preview: BookImportPreview) => Promise<BookDetails | undefined>;

/** Stores a handed-over file as it describes itself, or as the reader answers, unless it is in the library. */
export async function saveReceivedBook(
  services: ImportServices,
  given: BookFile,
  isCurrent: () => boolean,
  ask?: Ask,
): Promise<SavedBook | undefined> {
  const { file, preview, existing } = await examineFile(services, given, isCurrent);
  const { fileName } = file;
  if (existing) return { book: existing, existing: true, fileName };
  const details = ask ? await whileCurrent(isCurrent, ask(preview)) : {};
  if (!details) return undefined;
  const book = await whileCurrent(isCurrent, storeImportedBook(services, { ...file, ...details, preview }));
  return { book, existing: false, fileName };
}

/** One handed-over file on its way into the library: being prepared, saved, or failed. */
export class ReceivedBook extends ChangeNotifier {
  result: SavedBook | undefined;
  /** In place of a result once the reader was asked: the book to open, if it was wanted. Nothing is left to tell. */
  answer: { readonly book: ShelfBook | undefined } | undefined;
  /** An import's message; `bookImportErrorText` has its English text. */
  error: string | undefined;
  /** Ends with the newest attempt; it never fails. */
  attempt: Promise<void>;

  constructor(
    private readonly _services: ImportServices,
    readonly file: IncomingBookFile,
    /** Whether the library is still the one that the file was taken for. */
    readonly isCurrent: () => boolean,
    private readonly _ask: Ask,
  ) {
    super();
    this.attempt = this._prepare();
  }

  get busy(): boolean {
    return this.result === undefined && this.error === undefined && this.answer === undefined;
  }

  readonly retry = (): void => {
    this.error = undefined;
    this.attempt = this._prepare();
    this.notifyListeners();
  };

  private async _prepare(): Promise<void> {
    try {
      const { name: fileName, unconfirmed } = this.file;
      const bytes = await whileCurrent(this.isCurrent, this.file.readBytes());
      const ask = unconfirmed ? this._ask : undefined;
      const saved = await saveReceivedBook(this._services, { bytes, fileName }, this.isCurrent, ask);
      if (ask && !saved?.existing) this.answer = { book: saved?.book };
      else this.result = saved;
    } catch (error) {
      debugLog(`A received book was not saved: ${describeError(error)}`);
      if (this.isCurrent()) this.error = error instanceof FormatError ? error.message : '书籍保存失败，请重试';
    }
    this.notifyListeners();
  }
}
