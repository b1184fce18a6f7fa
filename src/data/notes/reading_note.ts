/*
 * Holds a reader's note as a value that is changed by copying and turned to and from stored JSON.
 * Reading and writing share the one `form`, whose field list decides what is stored.
 */
import { parseIsoTime } from '../../common/format/iso_time.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { textForm } from '../../common/json_values.ts';
import { StoredForm } from '../records/stored_form.ts';

type NoteFields = Omit<ReadingNote, 'copyWith' | 'toJson'>;

/** What a reader wrote about a passage. */
export class ReadingNote {
  readonly id: string = '';
  readonly bookId: string = '';
  readonly cfi: string = '';
  /** The passage exactly as it was selected. */
  readonly quote: string = '';
  readonly body: string = '';
  readonly createdAt: Date = new Date(0);

  constructor(fields: Partial<NoteFields>) {
    // Runs after the field defaults, so given fields replace them; a key passed as undefined wipes
    // out its default too.
    Object.assign(this, fields);
  }

  static fromJson(this: void, json: JsonObject): ReadingNote {
    return new ReadingNote(form.read(json));
  }

  copyWith(changes: Partial<NoteFields>): ReadingNote {
    return new ReadingNote({ ...this, ...changes });
  }

  toJson(): JsonObject {
    return form.write(this);
  }
}

const form = new StoredForm<NoteFields>({
  id: textForm,
  bookId: textForm,
  cfi: textForm,
  quote: textForm,
  body: textForm,
  // A time that can't be parsed becomes 1970, so the note itself is still read.
  createdAt: (value) => parseIsoTime(textForm(value)) ?? new Date(0),
});
