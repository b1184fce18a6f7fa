/** Books that the reader brought along are filed under such keys; nothing about them leaves the device. */
export function isImportedBook(bookKey: string): boolean {
  return bookKey.startsWith('imp_');
}

/** The key is a catalogue's id, which the service knows. Its digits may be more than a number holds exactly. */
export function isCatalogBook(bookKey: string): boolean {
  return /^[+-]?\d+$/.test(bookKey);
}
