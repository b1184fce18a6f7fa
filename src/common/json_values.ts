export type JsonObject = Readonly<Record<string, unknown>>;

/** The value when it is a JSON object; undefined for arrays, null and everything else. */
export function asObject(value: unknown): JsonObject | undefined {
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as JsonObject) : undefined;
}

export function requireObject(value: unknown): JsonObject {
  const object = asObject(value);
  if (!object) throw new TypeError('An object was expected.');
  return object;
}

/** The JSON objects of an array, in order; none when the value is no array. */
export function objectsOf(value: unknown): readonly JsonObject[] {
  return Array.isArray(value) ? value.filter((item): item is JsonObject => asObject(item) !== undefined) : [];
}

/** A text; "" when absent or null. A value of another kind makes the whole record unreadable. */
export function readText(value: unknown): string {
  return readOptionalText(value) ?? '';
}

export function readOptionalText(value: unknown): string | undefined {
  if (value === undefined || value === null) return undefined;
  if (typeof value !== 'string') throw new TypeError(`A text was expected, not a ${typeof value}.`);
  return value;
}

/** Any value as text, for ids and keys: 12 and "12" are the same; "" when absent or null. */
export function textForm(value: unknown): string {
  if (value === undefined || value === null) return '';
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}

/** A number without its fraction, or the value of a text that is a decimal integer; 0 for anything else. */
export function asInt(value: unknown): number {
  if (typeof value === 'number') return Math.trunc(value);
  const text = textForm(value).trim();
  return /^[+-]?\d+$/.test(text) ? Number(text) : 0;
}

/** A number without its fraction; 0 for anything else, texts included. */
export function asWholeNumber(value: unknown): number {
  return typeof value === 'number' ? Math.trunc(value) : 0;
}

/** The value of a JSON text, or undefined when it is none. */
export function decodeJson(text: string | undefined): unknown {
  if (text === undefined) return undefined;
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** A number; 0 when absent or null. A value of another kind makes the whole record unreadable. */
export function readNumber(value: unknown): number {
  if (value === undefined || value === null) return 0;
  if (typeof value !== 'number') throw new TypeError(`A number was expected, not a ${typeof value}.`);
  return value;
}
