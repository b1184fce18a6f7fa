import { debugLog, describeError } from '../../common/debug_log.ts';
import { type JsonObject, objectsOf } from '../../common/json_values.ts';

/** Leaves out the sections of unknown types, the empty and the unreadable ones; the page shows the others. */
export function parseSections<S extends { readonly items: readonly unknown[] }>(
  value: unknown,
  parse: (json: JsonObject) => S | undefined,
): S[] {
  return objectsOf(value).flatMap((json) => {
    try {
      const section = parse(json);
      return section && section.items.length > 0 ? [section] : [];
    } catch (error) {
      debugLog(`A section is left out: ${describeError(error)}`);
      return [];
    }
  });
}
