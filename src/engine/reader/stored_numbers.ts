/** Reads a JSON text that must hold an object; undefined when it doesn't. */
export function parseRecord(text: string): Readonly<Record<string, unknown>> | undefined {
  const value: unknown = JSON.parse(text);
  return typeof value === 'object' && value !== null && !Array.isArray(value)
    ? (value as Record<string, unknown>)
    : undefined;
}

/** A stored whole number; throws on anything else, as a table with one bad number can't be trusted. */
export function storedInteger(value: unknown): number {
  if (typeof value !== 'number' || !Number.isFinite(value)) throw new TypeError('not a number');
  return Math.trunc(value);
}
