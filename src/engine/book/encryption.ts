import { findElement, findElements, parseMarkupBytes } from '../dom/markup.ts';
import type { BookArchive } from './book_archive.ts';
import { fontObfuscations, type FontObfuscation } from './font_obfuscation.ts';
import { ResourceResolver } from './resource_resolver.ts';

/** The scrambled files of a book by archive path; undefined stands for a method that can't be undone. */
export function readEncryption(archive: BookArchive): ReadonlyMap<string, FontObfuscation | undefined> {
  const files = new Map<string, FontObfuscation | undefined>();
  const entry = archive.get('META-INF/encryption.xml');
  if (!entry) return files;
  for (const file of findElements(parseMarkupBytes(archive.read(entry)), 'encrypteddata')) {
    const uri = findElement(file, 'cipherreference')?.attributes['URI'];
    if (uri === undefined) continue;
    const path = ResourceResolver.resolve('', uri);
    const method = findElement(file, 'encryptionmethod')?.attributes['Algorithm'];
    files.set(archive.find(path)?.name ?? path, fontObfuscations.get(method ?? ''));
  }
  return files;
}
