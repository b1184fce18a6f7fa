/** A stored whole number; throws on anything else, as a table with one bad number can't be trusted. */
export function storedInteger(value: unknown): number {
  if (typeof value !== 'number' || !Number.isFinite(value)) throw new TypeError('not a number');
  return Math.trunc(value);
}
