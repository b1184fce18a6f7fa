export const locationsKeyStart = 'reader_locations_';
/** Followed by the book's key, "_" and a number for the layout. */
export const pagesKeyStart = 'reader_pages_';

/** The book whose locations or page counts a record holds; undefined for all other records. */
export function bookOfTable(key: string): string | undefined {
  if (key.startsWith(locationsKeyStart)) return key.slice(locationsKeyStart.length);
  return key.startsWith(pagesKeyStart) ? key.slice(pagesKeyStart.length, key.lastIndexOf('_')) : undefined;
}
