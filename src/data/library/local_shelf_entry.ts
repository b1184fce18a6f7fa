import type { JsonObject } from '../../common/json_values.ts';
import { readNumber, readOptionalText, readText } from '../../common/json_values.ts';
import { StoredForm } from '../records/stored_form.ts';
import { parseTime } from './library_models.ts';

/** What each account keeps for itself about an imported book. */
export interface PersonalFields {
  readonly groupId: string | undefined;
  readonly pinnedAt: Date | undefined;
  readonly lastOpenedAt: Date | undefined;
  /** "" for the book's beginning. */
  readonly cfi: string;
  /** From 0 to 1. */
  readonly fraction: number;
  readonly finishedAt: Date | undefined;
}

/** A book that the account never opened, pinned or grouped. */
export const untouched: PersonalFields = {
  groupId: undefined,
  pinnedAt: undefined,
  lastOpenedAt: undefined,
  cfi: '',
  fraction: 0,
  finishedAt: undefined,
};

type Methods = 'copyWith' | 'deviceJson' | 'personalJson';

/** One imported book: a file that the reader brought, or the user guide. All accounts of the device have it. */
export class LocalShelfEntry implements PersonalFields {
  readonly id: string = '';
  readonly title: string = '';
  readonly author: string = '';
  /** Path of the EPUB under the documents folder. */
  readonly relPath: string = '';
  /** "local:" and a path under the documents folder, or "". */
  readonly coverUrl: string = '';
  readonly lang: string = 'zh';
  readonly addedAt: Date = new Date(0);
  readonly groupId: string | undefined = undefined;
  readonly pinnedAt: Date | undefined = undefined;
  readonly lastOpenedAt: Date | undefined = undefined;
  readonly cfi: string = '';
  readonly fraction: number = 0;
  readonly finishedAt: Date | undefined = undefined;

  constructor(fields: Partial<Omit<LocalShelfEntry, Methods>>) {
    Object.assign(this, fields);
  }

  static fromJson(this: void, json: JsonObject): LocalShelfEntry {
    return new LocalShelfEntry({ ...deviceForm.read(json), ...personalForm.read(json) });
  }

  /** A field that is given as undefined is cleared. */
  copyWith(changes: Partial<PersonalFields & { readonly addedAt: Date }>): LocalShelfEntry {
    return new LocalShelfEntry({ ...this, ...changes });
  }

  deviceJson(): JsonObject {
    return deviceForm.write(this);
  }

  personalJson(): JsonObject {
    return personalForm.write(this);
  }
}

const sameName = (name: string) => name;

const deviceForm = new StoredForm<Omit<LocalShelfEntry, keyof PersonalFields | Methods>>(
  {
    id: readText,
    title: readText,
    author: readText,
    relPath: readText,
    coverUrl: readText,
    lang: (value) => readText(value ?? 'zh'),
    addedAt: (value) => parseTime(value) ?? new Date(0),
  },
  sameName,
);

export const personalForm = new StoredForm<PersonalFields>(
  {
    groupId: readOptionalText,
    pinnedAt: parseTime,
    lastOpenedAt: parseTime,
    cfi: readText,
    fraction: readNumber,
    finishedAt: parseTime,
  },
  sameName,
);
