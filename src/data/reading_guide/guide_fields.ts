/*
 * Holds the checks that the readers of the reading guide share, built on general ones but with
 * messages of their own. The simple checks hand back the value in its type, while `list`,
 * `optional` and `localized` apply a reader or limits to what lies inside, so readers can be
 * nested. Since failures throw, a reader needs no error handling.
 */
import type { JsonObject } from '../../common/json_values.ts';
import {
  check,
  checkedAddress,
  checkedChoice,
  checkedInteger,
  checkedList,
  checkedObject,
  checkedString,
  isAbsent,
  languageTagPattern,
} from '../public/checked_fields.ts';

/** Texts by lower-cased locale tag and field. */
export type Localizations<F extends string> = ReadonlyMap<string, Readonly<Record<F, string>>>;

/** The checks of the reading guide's fields; each gives the value or throws a `FormatError`. */
export const field = {
  // The pattern needs at least two characters: "a" fails, "a1" passes, "Alice" fails for its
  // capital.
  id(value: unknown): string {
    const id = checkedString(value, 80);
    check(/^[a-z0-9][a-z0-9_-]{1,79}$/.test(id), '推荐标识无效');
    return id;
  },

  language(value: unknown): string {
    const tag = checkedString(value, 35);
    check(languageTagPattern.test(tag), '推荐语言无效');
    return tag;
  },

  object: (value: unknown): JsonObject => checkedObject(value, '推荐字段格式无效'),

  number: (value: unknown, min: number, max: number): number => checkedInteger(value, min, max, '推荐数值无效'),

  choice: <const T extends string>(value: unknown, options: readonly T[]): T =>
    checkedChoice(value, options, '推荐选项无效'),

  list: <T>(value: unknown, max: number, read: (element: unknown) => T): T[] =>
    checkedList(value, max, '推荐列表格式无效').map((element) => read(element)),

  urls: (value: unknown): string[] => field.list(value, 8, checkedAddress),

  // Absence is forgiven here, a bad value isn't: whatever is present goes through `read` and may
  // throw.
  optional: <T>(value: unknown, read: (present: unknown) => T): T | undefined =>
    isAbsent(value) ? undefined : read(value),

  /** `limits` names the fields of each record, with their greatest lengths. */
  localized<F extends string>(value: unknown, limits: Readonly<Record<F, number>>): Localizations<F> {
    const entries = Object.entries(field.object(value));
    check(entries.length <= 16, '推荐语言记录过多');
    const records = new Map<string, Record<F, string>>();
    for (const [tag, record] of entries) {
      // Tags that differ only in case are duplicates, such as "EN" beside "en". Lookups have to
      // use the lower-case form.
      const locale = field.language(tag).toLowerCase();
      check(!records.has(locale), '推荐语言记录重复');
      const json = field.object(record);
      // Copies just the fields named in `limits`; others in the record are dropped without an
      // error.
      const texts = Object.entries<number>(limits).map(([name, max]) => [
        name,
        checkedString(json[name], max, { empty: true }),
      ]);
      records.set(locale, Object.fromEntries(texts));
    }
    return records;
  },
};
