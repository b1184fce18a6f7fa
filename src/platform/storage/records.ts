export type RecordChanges = Readonly<Record<string, string | undefined>>;

/**
 * Texts that grow with the years, under keys like those of the preferences. They stay on the disk until they are asked
 * for: read at start as the preferences are, ten years of reading would cost a phone a second. A list that grows is
 * kept in parts under keys of one beginning, so that a change stores only the part that it concerns.
 */
export interface Records {
  get(key: string): Promise<string | undefined>;
  /** The records under these keys in their order; quicker than one by one. */
  getAll(keys: readonly string[]): Promise<readonly (string | undefined)[]>;
  /** Every record whose key begins so, in the order of the keys. The page is free to draw while many are read. */
  find(prefix: string): AsyncIterable<readonly [key: string, text: string]>;
  keys(): Promise<readonly string[]>;
  /** Stores all changes together or none of them; undefined removes the key. */
  setAll(changes: RecordChanges): Promise<void>;
}

/** The changes that remove these keys, from the records or from the preferences. */
export function removalOf(keys: readonly string[]): Readonly<Record<string, undefined>> {
  return Object.fromEntries(keys.map((key) => [key, undefined]));
}
