import { detectBookLanguage } from '../../common/book_language.ts';
import { FormatError } from '../../common/errors.ts';
import { sha256Hex } from '../../common/sha256.ts';
import { BookArchive } from '../../engine/book/book_archive.ts';
import { type PackageDocument, readPackage } from '../../engine/book/package_document.ts';
import { findSection } from '../../engine/book/section_source.ts';
import { archiveLimits } from '../../engine/book/zip_archive.ts';
import { decodeText } from '../../engine/dom/text_decoding.ts';
import { type BookFile, extensionOf, longestAuthor, longestTitle, nameWithoutExtension } from './book_file.ts';
import { checkEpubEntries, refuseUnsound } from './check_epub_entries.ts';
import { decodeByMark, decodeTxtBytes } from './decode_txt_bytes.ts';
import { checkEpubFontObfuscationOnly } from './encryption_policy.ts';
import { type BookCoverFile, languageForEpub, readEpubCover } from './epub_facts.ts';
import { unknownAuthor, unsupportedImportMessageFor } from './import_messages.ts';
import { readBytes } from './read_bytes.ts';

/** What inspection found out about a book file. */
export interface BookImportPreview {
  readonly title: string;
  readonly author: string;
  readonly lang: string;
  readonly sha256: string;
  readonly fileName: string;
  readonly size: number;
  readonly cover: BookCoverFile | undefined;
}

/** Sees that a file is a sound EPUB or plain text; throws a `FormatError` with the message for the reader. */
export async function inspectBookImport({ bytes: file, fileName }: BookFile): Promise<BookImportPreview> {
  if (file.size === 0) throw new FormatError('文件内容为空');
  if (file.size > archiveLimits.fileBytes) throw new FormatError('文件超过 64 MB，请选择较小的 EPUB 或 TXT');
  const inspect = inspections.get(extensionOf(fileName));
  if (!inspect) throw new FormatError(unsupportedImportMessageFor(fileName));
  const bytes = await readBytes(file);
  const { title, author, lang, cover } = inspect(bytes);
  return {
    title: beginningOf(title ?? nameWithoutExtension(fileName), longestTitle),
    author: beginningOf(author ?? unknownAuthor, longestAuthor),
    lang,
    sha256: await sha256Hex(bytes),
    fileName,
    size: bytes.length,
    cover,
  };
}

function beginningOf(text: string, longest: number): string {
  return [...text].slice(0, longest).join('');
}

interface Facts {
  readonly title?: string | undefined;
  readonly author?: string | undefined;
  readonly lang: string;
  readonly cover?: BookCoverFile | undefined;
}

const inspections = new Map([
  ['txt', inspectTxt],
  ['epub', inspectEpub],
]);

function inspectTxt(bytes: Uint8Array): Facts {
  // In the wide encodings, which a byte-order mark announces, zero bytes are parts of letters.
  const wide = decodeByMark(bytes);
  if (wide?.includes('\0') ?? bytes.includes(0)) throw new FormatError('TXT 文件含有二进制内容');
  const text = wide ?? decodeTxtBytes(bytes);
  if (text.trim() === '') throw new FormatError('TXT 内容为空');
  return { lang: detectBookLanguage(text) };
}

function inspectEpub(bytes: Uint8Array): Facts {
  return refuseUnsound(() => {
    checkEpubEntries(bytes);
    const archive = new BookArchive(bytes);
    const mimetype = archive.get('mimetype');
    const isEpub =
      mimetype &&
      decodeText(archive.read(mimetype)).trim() === 'application/epub+zip' &&
      archive.get('META-INF/container.xml') &&
      [...archive.names].some((name) => name.toLowerCase().endsWith('.opf'));
    const book = isEpub && readPackage(archive);
    if (!book || !hasChapter(archive, book)) throw new FormatError('文件不是有效的 EPUB');
    checkEpubFontObfuscationOnly(archive, book);
    return {
      title: book.title || undefined,
      author: book.creator || undefined,
      lang: languageForEpub(archive, book),
      cover: readEpubCover(archive, book),
    };
  });
}

/** Without one the book would stand on the shelf and never open. */
function hasChapter(archive: BookArchive, { manifest, spine }: PackageDocument): boolean {
  return spine.some(({ idref }) => archive.find(findSection(archive, manifest, idref).path));
}
