/** The file of a dictionary is no longer what was stored: cut off, or overwritten in places. */
export class DictionaryDamagedError extends Error {
  override readonly name = 'DictionaryDamagedError';

  constructor(path: string) {
    super(`${path} is damaged.`);
  }
}
