import type { BookArchive } from './book_archive.ts';
import type { ManifestItem } from './package_document.ts';

/** The file that shows an entry of the reading order. */
export interface SectionSource {
  /** The archive path; empty for an entry that names no file. */
  readonly path: string;
  /** The file that the entry itself names: another one when its kind can't be shown and it has a fallback. */
  readonly declaredPath: string;
  readonly kind: 'text' | 'drawing' | 'picture' | 'unknown';
}

/** Text is preferred along the chain of fallbacks: drawings aren't drawn, and a lone picture says less than its page. */
export function findSection(
  archive: BookArchive, manifest: ReadonlyMap<string, ManifestItem>, idref: string,
): SectionSource {
  const chain: ManifestItem[] = [];
  for (let item = manifest.get(idref); item && !chain.includes(item); item = manifest.get(item.fallback ?? '')) {
    chain.push(item);
  }
  const declaredPath = chain[0]?.path ?? '';
  const candidates = chain.filter((item) => archive.find(item.path));
  for (const kind of ['text', 'drawing', 'picture'] as const) {
    const found = candidates.find((item) => kindOf(item) === kind);
    if (found) return { path: found.path, declaredPath, kind };
  }
  return { path: declaredPath, declaredPath, kind: 'unknown' };
}

function kindOf({ mediaType, path }: ManifestItem): SectionSource['kind'] {
  if (mediaType === 'image/svg+xml') return 'drawing';
  if (mediaType.startsWith('image/')) return 'picture';
  if (/html|dtbook|oeb1-document/.test(mediaType) || /\.x?html?$/i.test(path)) return 'text';
  return 'unknown';
}
