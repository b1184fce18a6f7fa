import coverUrl from '../../../../assets/books/user-guide-cover.png?url';
import bookUrl from '../../../../assets/books/user-guide.epub?url';
import type { UserGuideAssets } from './bundled_user_guide.ts';

/** The guide that is part of the app. */
export const packagedUserGuide: UserGuideAssets = {
  // A build names the files by their content; the development server doesn't.
  version: import.meta.env.DEV ? `${Date.now()}` : `${bookUrl} ${coverUrl}`,
  book: () => load(bookUrl),
  cover: () => load(coverUrl),
};

async function load(url: string): Promise<Uint8Array> {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`A file of the app is missing: ${url}`);
  return new Uint8Array(await response.arrayBuffer());
}
