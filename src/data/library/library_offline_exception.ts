/** An edit of the library was refused or could not be stored; the message is for the reader, in both languages. */
export class LibraryOfflineException extends Error {
  override readonly name = 'LibraryOfflineException';

  constructor(
    chinese: string,
    readonly english: string,
  ) {
    super(chinese);
  }
}
