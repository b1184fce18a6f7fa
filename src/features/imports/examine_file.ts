import { FormatError, StateError } from '../../common/errors.ts';
import type { BookFile } from '../../data/import/book_file.ts';
import { inspectBookImportAsync, unwrapBookArchiveAsync } from '../../data/import/import_worker.ts';
import type { BookImportPreview } from '../../data/import/inspect_book_import.ts';
import type { ShelfBook } from '../../data/library/shelf_book.ts';
import { archiveLimits } from '../../engine/book/zip_archive.ts';
import { findIdenticalImportedBook, type ImportServices } from './import_digests.ts';

export interface ExaminedFile {
  /** The book itself, out of its archive. */
  readonly file: BookFile;
  readonly preview: BookImportPreview;
  readonly existing: ShelfBook | undefined;
}

/** Waits for a step of an import, and throws when the import has been overtaken meanwhile. */
export async function whileCurrent<T>(isCurrent: () => boolean, step: T | Promise<T>): Promise<T> {
  const result = await step;
  if (!isCurrent()) throw new StateError('导入会话已变更');
  return result;
}

/** What comes before any file is stored, picked or handed over: is it a book, and is it here already? */
export async function examineFile(
  services: ImportServices,
  given: BookFile,
  isCurrent: () => boolean,
): Promise<ExaminedFile> {
  if (given.bytes.size > archiveLimits.fileBytes) throw new FormatError('文件超过 64 MB');
  const file = await whileCurrent(isCurrent, unwrapBookArchiveAsync(given));
  const preview = await whileCurrent(isCurrent, inspectBookImportAsync(file));
  const existing = await whileCurrent(isCurrent, findIdenticalImportedBook(services, preview));
  return { file, preview, existing };
}
