/*
 * Turns a stored object into an entry and an entry back into an object, both through the one
 * `form` at the end. Most field readers are those of the draft, and the form replaces the few that
 * differ.
 */
import { parseIsoTime } from '../../common/format/iso_time.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { readOptionalText, readText, textForm } from '../../common/json_values.ts';
import { StoredForm } from '../records/stored_form.ts';
import { draftReaders, isExcerpt, type VocabDraftFields } from './vocab_draft.ts';

type VocabEntryFields = Omit<VocabEntry, 'isExcerpt' | 'toJson'>;

/** A kept word or excerpt, with all that its draft said. */
export class VocabEntry implements Record<keyof VocabDraftFields, unknown> {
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

  constructor(fields: Partial<VocabEntryFields>) {
    Object.assign(this, fields);
  }

  /**
   * `this: void` allows passing the method bare, as in `map(VocabEntry.fromJson)`.
   */
  static fromJson(this: void, json: JsonObject): VocabEntry {
    return new VocabEntry(form.read(json));
  }

  get isExcerpt(): boolean {
    return isExcerpt(this);
  }

  toJson(): JsonObject {
    return form.write(this);
  }
}

/**
 * The later readers win over the draft's. A draft without a type gets one guessed from its text,
 * but an entry keeps `undefined`, and `isExcerpt` then judges by the text each time.
 */
const form = new StoredForm<VocabEntryFields>({
  id: textForm,
  ...draftReaders,
  contextSentence: readText,
  entryType: readOptionalText,
  contextCfi: readText,
  createdAt: (value) => (typeof value === 'string' ? parseIsoTime(value) : undefined),
});
