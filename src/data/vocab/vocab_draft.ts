import type { JsonObject } from '../../common/json_values.ts';
import { readOptionalText, readText, textForm } from '../../common/json_values.ts';
import { type FieldReaders, StoredForm } from '../records/stored_form.ts';

/** A text that a reader would call a sentence rather than a word: it has blanks, or ends like one. */
export function isSentenceVocabSurface(surface: string): boolean {
  const text = surface.trim();
  return /\s/.test(text) || /[。！？.!?]$/.test(text);
}

export interface VocabText {
  readonly surface: string;
  readonly sourceLang: string;
  readonly entryType: string | undefined;
}

export function isExcerpt({ surface, entryType }: VocabText): boolean {
  return entryType ? entryType === 'sentence' || entryType === 'paragraph' : isSentenceVocabSurface(surface);
}

/** The service keeps a text once for each language as a word, and once as an excerpt. */
export function vocabIdentity(text: VocabText): string {
  return `${isExcerpt(text) ? 'excerpt' : 'word'} ${text.sourceLang} ${text.surface}`;
}

export type VocabDraftFields = Omit<VocabDraft, 'toJson'>;

/** What a reader wants to keep: a word with its meaning, or a sentence or paragraph. */
export class VocabDraft {
  readonly surface: string = '';
  readonly gloss: string = '';
  readonly bookId: string | undefined = undefined;
  /** The sentence around a word. */
  readonly contextSentence: string | undefined = undefined;
  /** "word", "sentence" or "paragraph". */
  readonly entryType: string = 'word';
  readonly contextCfi: string | undefined = undefined;
  readonly sourceLang: string = 'en';
  readonly targetLang: string = 'zh';

  constructor(fields: Partial<VocabDraftFields>) {
    Object.assign(this, fields);
  }

  static fromJson(json: JsonObject): VocabDraft {
    return new VocabDraft(form.read(json));
  }

  /** Without what the reader hasn't said. */
  toJson(): JsonObject {
    return Object.fromEntries(Object.entries(form.write(this)).filter(([, value]) => value !== null && value !== ''));
  }
}

export const draftReaders: FieldReaders<VocabDraftFields> = {
  surface: readText,
  gloss: readText,
  bookId: (value) => textForm(value) || undefined,
  contextSentence: readOptionalText,
  sourceLang: (value) => readOptionalText(value) ?? 'en',
  targetLang: (value) => readOptionalText(value) ?? 'zh',
  entryType: (value, { surface }) =>
    readOptionalText(value) ?? (isSentenceVocabSurface(readText(surface)) ? 'sentence' : 'word'),
  contextCfi: readOptionalText,
};

const form = new StoredForm(draftReaders);
