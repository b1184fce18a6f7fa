import type { TocEntry } from './book_info.ts';

/** A heading that the author never wrote, and its English. */
export interface AddedHeading {
  readonly stored: string;
  readonly english: string;
}

/**
 * A plain text gets Chinese headings where it has none when it is made a book. These are they, by the chapter's path;
 * none for any other book.
 */
export function addedHeadings(toc: readonly TocEntry[]): ReadonlyMap<string, AddedHeading> {
  if (!toc.every(({ href }, i) => href === `OEBPS/ch${i + 1}.xhtml`)) return new Map();
  if (toc[0]?.label === '卷首') return new Map([[toc[0].href, { stored: '卷首', english: 'Opening' }]]);
  if (!toc.every(({ label }, i) => label === `第${i + 1}节`)) return new Map();
  return new Map(toc.map(({ href, label }, i) => [href, { stored: label, english: `Section ${i + 1}` }]));
}
