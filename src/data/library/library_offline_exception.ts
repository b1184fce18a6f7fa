/** An edit of the library was refused or could not be stored; the message is Chinese and for the reader. */
export class LibraryOfflineException extends Error {
  override readonly name = 'LibraryOfflineException';
}
