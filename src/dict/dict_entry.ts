/** A sentence in the dictionary's language, whichever that is, and its Chinese translation. */
export interface DictExample {
  readonly en: string;
  readonly zh: string;
}

export interface DictEntry {
  readonly word: string;
  readonly phonetic: string | undefined;
  /** Never empty. */
  readonly translation: string;
  /** What was looked up, when this is the entry of its base form. */
  readonly surfaceForm: string | undefined;
  readonly examples: readonly DictExample[];
}
