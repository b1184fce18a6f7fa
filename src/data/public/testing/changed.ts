import type { JsonObject } from '../../../common/json_values.ts';

/** A copy of a document with other values at these paths, such as "items.0.id"; undefined takes the key away. */
export function changed(document: unknown, changes: Readonly<Record<string, unknown>>): JsonObject {
  const copy = JSON.parse(JSON.stringify(document));
  for (const [path, value] of Object.entries(changes)) {
    const keys = path.split('.');
    const last = keys.pop()!;
    keys.reduce((parent, key) => parent[key], copy)[last] = value;
  }
  return JSON.parse(JSON.stringify(copy));
}
