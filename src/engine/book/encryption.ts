import { findElement, parseMarkupBytes } from '../dom/markup.ts';
import { descendants } from '../dom/node_tree.ts';
import type { BookArchive } from './book_archive.ts';
import { fontObfuscations, type FontObfuscation } from './font_obfuscation.ts';
import { ResourceResolver } from './resource_resolver.ts';

/** The scrambled files of a book by archive path; undefined stands for a method that can't be undone. */
export function readEncryption(archive: BookArchive): ReadonlyMap<string, FontObfuscation | undefined> {
  const files = new Map<string, FontObfuscation | undefined>();
  const entry = archive.get('META-INF/encryption.xml');
  if (!entry) return files;
  for (const node of descendants(parseMarkupBytes(archive.read(entry)))) {
    if (node.kind !== 'element' || node.tag !== 'encrypteddata') continue;
    const uri = findElement(node, 'cipherreference')?.attributes['URI'];
    if (uri === undefined) continue;
    const path = ResourceResolver.resolve('', uri);
    const method = findElement(node, 'encryptionmethod')?.attributes['Algorithm'];
    files.set(archive.find(path)?.name ?? path, fontObfuscations.get(method ?? ''));
  }
  return files;
}
