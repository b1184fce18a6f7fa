import type { JsonObject } from '../../common/json_values.ts';

/** How each field is read, by its name. The compiler asks for the one that is missing. */
export type FieldReaders<T> = { readonly [K in keyof T]-?: (value: unknown, json: JsonObject) => T[K] };

/** What is stored of a kind of thing, and how: whatever is named here is written and read back. */
export class StoredForm<T extends object> {
  private readonly _fields: readonly { readonly name: keyof T; readonly key: string }[];

  constructor(
    private readonly _readers: FieldReaders<T>,
    /** "bookId" is stored as "book_id" unless told otherwise. */
    keyOf: (name: string) => string = (name) => name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`),
  ) {
    this._fields = Object.keys(_readers).map((name) => ({ name: name as keyof T, key: keyOf(name) }));
  }

  read(json: JsonObject): T {
    const values: Partial<T> = {};
    for (const { name, key } of this._fields) values[name] = this._readers[name](json[key], json);
    return values as T;
  }

  /** What a field doesn't have is null. */
  write(values: T): Record<string, unknown> {
    const json: Record<string, unknown> = {};
    for (const { name, key } of this._fields) {
      const value = values[name];
      json[key] = value instanceof Date ? value.toISOString() : (value ?? null);
    }
    return json;
  }
}
