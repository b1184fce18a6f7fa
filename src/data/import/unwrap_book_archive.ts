import { FormatError } from '../../common/errors.ts';
import { type ArchiveEntry, archiveLimits, readZipDirectory, readZipEntry } from '../../engine/book/zip_archive.ts';
import { type BookFile, baseName, extensionOf, isBookArchiveName, nameWithoutExtension } from './book_file.ts';
import { unsupportedImportMessageFor } from './import_messages.ts';
import { readBytes } from './read_bytes.ts';

const longestName = 240;

/** The one book in a ZIP; any other file as it is. Throws a `FormatError` with the message for the reader. */
export async function unwrapBookArchive({ bytes: file, fileName }: BookFile): Promise<BookFile> {
  if (!isBookArchiveName(fileName)) return { bytes: file, fileName };
  if (file.size === 0) throw new FormatError('文件内容为空');
  if (file.size > archiveLimits.fileBytes) throw new FormatError('文件超过 64 MB');
  const bytes = await readBytes(file);
  const book = chooseBook(orDamaged(() => readDirectory(bytes)));
  if (book.encrypted) throw new FormatError('暂不支持加密压缩包');
  if (book.symbolicLink) throw damaged();
  if (book.size > archiveLimits.fileBytes) throw new FormatError('压缩包内的书超过 64 MB');
  const content = orDamaged(() => readZipEntry(bytes, book, archiveLimits.fileBytes));
  if (content.length === 0) throw new FormatError('文件内容为空');
  return { bytes: new Blob([content]), fileName: shortened(nameOf(book, fileName)) };
}

function readDirectory(bytes: Uint8Array): readonly ArchiveEntry[] {
  if (bytes[0] !== 0x50 || bytes[1] !== 0x4b) throw damaged();
  return readZipDirectory(bytes);
}

/** The only EPUB, else the only text; what systems put into archives by themselves doesn't count. */
function chooseBook(entries: readonly ArchiveEntry[]): ArchiveEntry {
  const files = entries.filter(({ name }) => {
    const last = baseName(name);
    const isHidden = last === '' || last.startsWith('.') || last.toLowerCase() === 'thumbs.db';
    return !isHidden && name.split('/')[0] !== '__MACOSX';
  });
  const having = (extension: string) => files.filter(({ name }) => extensionOf(name) === extension);
  const epubs = having('epub');
  const texts = having('txt');
  const books = epubs.length > 0 ? epubs : texts;
  if (books.length === 1) return books[0]!;
  if (books.length > 1) throw new FormatError('压缩包内有多本书，请解压后选择一本');

  const messages = new Set(files.map(({ name }) => unsupportedImportMessageFor(name)));
  const known = ['.mobi', '.pdf'].map(unsupportedImportMessageFor).find((message) => messages.has(message));
  throw new FormatError(known ?? '压缩包内没有 EPUB 或 TXT');
}

/** A name in an unknown encoding gives way to the archive's own. */
function nameOf(book: ArchiveEntry, archiveName: string): string {
  const name = baseName(book.name);
  const readable = book.utf8Name || !/[^\0-\x7f]/.test(name);
  return readable ? name : `${nameWithoutExtension(archiveName)}.${extensionOf(name)}`;
}

/** The extension stays: it tells what kind of book this is. */
function shortened(name: string): string {
  const extension = name.slice(name.lastIndexOf('.'));
  return nameWithoutExtension(name).slice(0, longestName - extension.length) + extension;
}

function orDamaged<T>(read: () => T): T {
  try {
    return read();
  } catch {
    throw damaged();
  }
}

function damaged(): FormatError {
  return new FormatError('压缩包损坏或格式不支持');
}
