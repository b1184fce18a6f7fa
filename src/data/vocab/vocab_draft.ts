import type { JsonObject } from '../../common/json_values.ts';
import { readOptionalText, readText, textForm } from '../../common/json_values.ts';

/** A text that a reader would call a sentence rather than a word: it has blanks, or ends like one. */
export function isSentenceVocabSurface(surface: string): boolean {
  const text = surface.trim();
  return /\s/.test(text) || /[。！？.!?]$/.test(text);
}

/** A text is kept once for each language. */
export function vocabIdentity({ sourceLang, surface }: Pick<VocabDraft, 'sourceLang' | 'surface'>): string {
  return `${sourceLang} ${surface}`;
}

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

  constructor(fields: Partial<Omit<VocabDraft, 'toJson'>>) {
    Object.assign(this, fields);
  }

  static fromJson(json: JsonObject): VocabDraft {
    const surface = readText(json['surface']);
    return new VocabDraft({
      surface,
      gloss: readText(json['gloss']),
      bookId: textForm(json['book_id']) || undefined,
      contextSentence: readOptionalText(json['context_sentence']),
      entryType: readOptionalText(json['entry_type']) ?? (isSentenceVocabSurface(surface) ? 'sentence' : 'word'),
      contextCfi: readOptionalText(json['context_cfi']),
      sourceLang: readOptionalText(json['source_lang']) ?? 'en',
      targetLang: readOptionalText(json['target_lang']) ?? 'zh',
    });
  }

  toJson(): JsonObject {
    return {
      surface: this.surface,
      ...(this.gloss && { gloss: this.gloss }),
      ...(this.bookId !== undefined && { book_id: this.bookId }),
      ...(this.contextSentence && { context_sentence: this.contextSentence }),
      source_lang: this.sourceLang,
      target_lang: this.targetLang,
      entry_type: this.entryType,
      ...(this.contextCfi && { context_cfi: this.contextCfi }),
    };
  }
}
