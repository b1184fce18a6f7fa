import type { CoreScope } from '../../app/core_scope.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import { asObject, decodeJson, type JsonObject } from '../../common/json_values.ts';
import { fileDigestAsync } from '../../data/import/import_worker.ts';
import type { BookImportPreview } from '../../data/import/inspect_book_import.ts';
import type { BookImportChoice } from '../../data/import/prepare_book_import.ts';
import type { ShelfBook } from '../../data/library/shelf_book.ts';
import type { Preferences } from '../../platform/storage/preferences.ts';

/** Book id to the SHA-256 of the file that it came from. A text is stored as an EPUB, so only this finds it again. */
const digestsKey = 'vuna.import.sha256.v1';

export type ImportServices = Pick<CoreScope, 'library' | 'files' | 'preferences'>;

/** The book that was imported from just this file, if it is still on the device. */
export async function findIdenticalImportedBook(
  { library, files, preferences }: ImportServices,
  { sha256, size }: Pick<BookImportPreview, 'sha256' | 'size'>,
): Promise<ShelfBook | undefined> {
  const digests = _readImportDigests(preferences);
  const matches = async (path: string, known: unknown) => {
    if (known !== undefined) return known === sha256 && files.exists('documents', path);
    // Hardly ever is there a file of the same length to hash.
    if ((await files.length('documents', path)) !== size) return false;
    return (await fileDigestAsync(await files.blob('documents', path))) === sha256;
  };
  for (const book of library.books) {
    if (book.imported && (await matches(book.relPath, digests[book.id]))) return book.toShelfBook();
  }
  return undefined;
}

/** Stores a new book, and its digest whatever has become of the import meanwhile: the next try must find it. */
export async function storeImportedBook(services: ImportServices, choice: BookImportChoice): Promise<ShelfBook> {
  const book = await services.library.importFile(choice);
  await _rememberImportDigest(services.preferences, book.id, choice.preview.sha256);
  return book.toShelfBook();
}

function _readImportDigests(preferences: Preferences): JsonObject {
  return asObject(decodeJson(preferences.getString(digestsKey))) ?? {};
}

async function _rememberImportDigest(preferences: Preferences, id: string, sha256: string): Promise<void> {
  try {
    await preferences.set(digestsKey, JSON.stringify({ ..._readImportDigests(preferences), [id]: sha256 }));
  } catch (error) {
    debugLog(`The digest of an import was not stored: ${describeError(error)}`);
  }
}
