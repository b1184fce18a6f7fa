import { parseIsoTime } from '../../common/format/iso_time.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { readOptionalText, readText, textForm } from '../../common/json_values.ts';
import { isSentenceVocabSurface } from './vocab_draft.ts';

/** A kept word or excerpt. */
export class VocabEntry {
  readonly id: string = '';
  readonly surface: string = '';
  readonly sourceLang: string = 'en';
  readonly targetLang: string = 'zh';
  readonly gloss: string = '';
  readonly bookId: string | undefined = undefined;
  readonly contextSentence: string = '';
  readonly entryType: string | undefined = undefined;
  readonly contextCfi: string = '';
  readonly createdAt: Date | undefined = undefined;

  constructor(fields: Partial<Omit<VocabEntry, 'isExcerpt' | 'toJson'>>) {
    Object.assign(this, fields);
  }

  static fromJson(this: void, json: JsonObject): VocabEntry {
    const createdAt = json['created_at'];
    return new VocabEntry({
      id: textForm(json['id']),
      surface: readText(json['surface']),
      sourceLang: readOptionalText(json['source_lang']) ?? 'en',
      targetLang: readOptionalText(json['target_lang']) ?? 'zh',
      gloss: readText(json['gloss']),
      bookId: textForm(json['book_id']) || undefined,
      contextSentence: readText(json['context_sentence']),
      entryType: readOptionalText(json['entry_type']),
      contextCfi: readText(json['context_cfi']),
      createdAt: typeof createdAt === 'string' ? parseIsoTime(createdAt) : undefined,
    });
  }

  get isExcerpt(): boolean {
    if (!this.entryType) return isSentenceVocabSurface(this.surface);
    return this.entryType === 'sentence' || this.entryType === 'paragraph';
  }

  toJson(): JsonObject {
    return {
      id: this.id,
      surface: this.surface,
      source_lang: this.sourceLang,
      target_lang: this.targetLang,
      gloss: this.gloss,
      book_id: this.bookId ?? null,
      context_sentence: this.contextSentence,
      entry_type: this.entryType ?? null,
      context_cfi: this.contextCfi,
      created_at: this.createdAt?.toISOString() ?? null,
    };
  }
}
