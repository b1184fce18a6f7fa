import type { BookArchive } from './book_archive.ts';
import type { ManifestItem } from './package_document.ts';

/** The file that shows an entry of the reading order. */
export interface SectionSource {
  /** The archive path; empty for an entry that names no file. */
  readonly path: string;
  /** The file that the entry itself names: another one when its kind can't be shown and it has a fallback. */
  readonly declaredPath: string;
  readonly kind: FileKind;
}

type FileKind = 'text' | 'drawing' | 'picture' | 'unknown';
type Manifest = ReadonlyMap<string, ManifestItem>;

/** A picture that the entry names is its page. Among fallbacks text is preferred: drawings aren't drawn. */
export function findSection(archive: BookArchive, manifest: Manifest, idref: string): SectionSource {
  const chain = fallbackChain(manifest, manifest.get(idref));
  const declaredPath = chain[0]?.path ?? '';
  const candidates = chain.filter((item) => archive.find(item.path));
  const [own] = candidates;
  if (own && own === chain[0] && kindOf(own) === 'picture')
    return { path: declaredPath, declaredPath, kind: 'picture' };
  for (const kind of ['text', 'drawing', 'picture'] as const) {
    const found = candidates.find((item) => kindOf(item) === kind);
    if (found) return { path: found.path, declaredPath, kind };
  }
  return { path: declaredPath, declaredPath, kind: 'unknown' };
}

/** For pictures of kinds that browsers don't know, the ones to show in their place. */
export function pictureFallbacks(manifest: Manifest): ReadonlyMap<string, string> {
  const fallbacks = new Map<string, string>();
  for (const item of manifest.values()) {
    if (kindOf(item) === 'picture') continue;
    const shown = fallbackChain(manifest, item).find((other) => kindOf(other) === 'picture');
    if (shown) fallbacks.set(item.path, shown.path);
  }
  return fallbacks;
}

/** Longer than any real one. Ends loops, and chains through thousands of files. */
const longestChain = 16;

function fallbackChain(manifest: Manifest, first: ManifestItem | undefined): ManifestItem[] {
  const chain: ManifestItem[] = [];
  for (let item = first; item && chain.length < longestChain; item = manifest.get(item.fallback)) chain.push(item);
  return chain;
}

function kindOf({ mediaType, path }: ManifestItem): FileKind {
  if (mediaType === 'image/svg+xml') return 'drawing';
  if (/^image\/(?:jpe?g|png|gif|webp|bmp)$/.test(mediaType)) return 'picture';
  if (/html|dtbook|oeb1-document/.test(mediaType) || /\.x?html?$/i.test(path)) return 'text';
  return 'unknown';
}
