import type { SectionModel } from '../book/section_model.ts';
import { placeOfFragment } from '../cfi/reading_place.ts';
import { splitHref } from '../dom/links.ts';
import { BookContents } from './book_contents.ts';
import type { BookLocation, BookLocations } from './book_jobs.ts';
import { linearSections, readSection, type BookSections } from './book_sections.ts';

const charactersPerLocation = 1024;

/** Marks the text every 1024 characters, and at its end. */
export function* buildBookLocations(book: BookSections): Generator<void, BookLocations> {
  const locations: BookLocation[] = [];
  let sinceMark = 0;
  let end: BookLocation | undefined;
  for (const { index } of linearSections(book.info)) {
    for (const { index: block, text } of readSection(book, index)?.text.leaves ?? []) {
      if (text === '') continue;
      let offset = charactersPerLocation - sinceMark;
      for (; offset <= text.length; offset += charactersPerLocation) locations.push({ section: index, block, offset });
      sinceMark = text.length + charactersPerLocation - offset;
      end = { section: index, block, offset: text.length };
    }
    yield;
  }
  if (end && sinceMark > 0) locations.push(end);
  return { total: locations.length, locations };
}

/** The number, from 1, of the location that holds a position; undefined for a book without text. */
export function locationPage({ total, locations }: BookLocations, position: BookLocation): number | undefined {
  if (locations.length === 0) return undefined;
  let low = 0;
  let high = locations.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (compareLocations(locations[middle]!, position) <= 0) low = middle + 1;
    else high = middle;
  }
  return Math.min(low + 1, total);
}

/** The location number of each entry of the contents; undefined for one that leads to no section. */
export function* locateContents(
  book: BookSections,
  locations: BookLocations,
): Generator<void, readonly (number | undefined)[]> {
  const { entries, sections } = new BookContents(book.info);
  const numbers: (number | undefined)[] = [];
  let model: SectionModel | undefined;
  for (const [i, { href }] of entries.entries()) {
    const section = sections[i]!;
    const { fragment } = splitHref(href);
    if (fragment && section >= 0) {
      if (model?.index !== section) model = readSection(book, section);
      yield;
    }
    const place = fragment && model?.index === section ? placeOfFragment(model, fragment) : undefined;
    const { leaf, offset } = place ?? { leaf: 0, offset: 0 };
    numbers.push(section < 0 ? undefined : locationPage(locations, { section, block: leaf, offset }));
  }
  return numbers;
}

function compareLocations(a: BookLocation, b: BookLocation): number {
  return a.section - b.section || a.block - b.block || a.offset - b.offset;
}
