/** A sentence in the dictionary's language, whichever that is, and its Chinese translation. */
export interface DictExample {
  readonly en: string;
  readonly zh: string;
}

export interface DictEntry {
  readonly word: string;
  /** Of what was looked up: "went" doesn't sound like "go". */
  readonly phonetic: string | undefined;
  /** Of `word`, when that is another form. */
  readonly basePhonetic?: string | undefined;
  /** Never empty. */
  readonly translation: string;
  /** What was looked up, when this is the entry of its base form. */
  readonly surfaceForm: string | undefined;
  readonly examples: readonly DictExample[];
}
