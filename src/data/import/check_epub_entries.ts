import { FormatError } from '../../common/errors.ts';
import {
  type ArchiveEntry,
  ArchiveError,
  archiveLimits,
  damaged,
  readZipDirectory,
  readZipEntry,
} from '../../engine/book/zip_archive.ts';

/** Runs a check of a book; whatever it throws becomes a `FormatError` with the message for the reader. */
export function refuseUnsound<T>(check: () => T): T {
  try {
    return check();
  } catch (error) {
    if (error instanceof FormatError) throw error;
    throw new FormatError(error instanceof ArchiveError ? error.message : damaged);
  }
}

/**
 * Unpacks every entry of a book once, so that nothing comes as a surprise when it is read; first sees that this can't
 * cost more than a book may.
 */
export function checkEpubEntries(bytes: Uint8Array): void {
  const entries = readZipDirectory(bytes);
  const names = new Set<string>();
  let total = 0;
  for (const entry of entries) {
    if (entry.encrypted) throw new FormatError('暂不支持加密 EPUB');
    if (!isInside(entry) || names.has(entry.name)) throw new FormatError('EPUB 包含无效文件路径');
    names.add(entry.name);
    total += entry.size;
    if (total > archiveLimits.totalBytes) throw new FormatError('EPUB 解压后过大');
    if (entry.symbolicLink) throw new FormatError('EPUB 包含不支持的链接文件');
  }
  for (const entry of entries) readZipEntry(bytes, entry);
}

function isInside({ name }: ArchiveEntry): boolean {
  return !name.startsWith('/') && !name.includes(':') && !name.split('/').includes('..');
}
