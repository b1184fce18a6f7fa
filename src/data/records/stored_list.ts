import { FormatError } from '../../common/errors.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { decodeJson, objectsOf } from '../../common/json_values.ts';

/** The elements of a stored list, none when nothing is stored; throws a `FormatError` when the text is no list. */
export function decodeStoredList(text: string | undefined, problem: string): readonly unknown[] {
  const list = text === undefined ? [] : decodeJson(text);
  if (!Array.isArray(list)) throw new FormatError(problem);
  return list;
}

/** The text of a list to store; undefined for an empty one, of which nothing stays. */
export function encodeStoredList(list: readonly unknown[]): string | undefined {
  return list.length > 0 ? JSON.stringify(list) : undefined;
}

/** As `decodeStoredList`, for lists in which every element must be an object. */
export function decodeStoredObjects(text: string | undefined, problem: string): readonly JsonObject[] {
  const list = decodeStoredList(text, problem);
  const objects = objectsOf(list);
  if (objects.length < list.length) throw new FormatError(problem);
  return objects;
}
