import type { BookInfo, TocEntry } from '../book/book_info.ts';
import { splitHref } from '../dom/links.ts';

/** The section that each entry of the contents leads into; -1 where there is none. */
export function tocSections({ spine, toc }: BookInfo): number[] {
  const sections = new Map<string, number>();
  for (const { href, index } of spine) if (!sections.has(href)) sections.set(href, index);
  return toc.map(({ href }) => sections.get(splitHref(href).path) ?? -1);
}

/** The entry that a section falls under: the last one before the contents move on past the section. */
export function chapterOf(
  toc: readonly TocEntry[],
  sections: readonly number[],
  section: number,
): TocEntry | undefined {
  let chapter: TocEntry | undefined;
  for (const [i, entry] of toc.entries()) {
    if (sections[i]! > section) break;
    if (sections[i]! >= 0) chapter = entry;
  }
  return chapter;
}
