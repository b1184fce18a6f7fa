import sqlite3InitModule from '@sqlite.org/sqlite-wasm';

export interface TestRow {
  readonly word: string;
  readonly phonetic?: string;
  readonly translation?: string;
  readonly lemma?: string;
  readonly examples?: string;
}

const allColumns = ['word', 'phonetic', 'translation', 'lemma', 'examples'];

/** The file of a small dictionary. Without a language it has no table that names one. */
export async function dictionaryFile(
  rows: readonly TestRow[],
  { lang, columns = allColumns }: { lang?: string; columns?: string[] } = {},
): Promise<Uint8Array<ArrayBuffer>> {
  const sqlite3 = await sqlite3InitModule();
  const database = new sqlite3.oo1.DB(':memory:');
  if (columns.length > 0) database.exec(`CREATE TABLE words (${columns.join(', ')})`);
  if (lang) database.exec({ sql: "CREATE TABLE meta (key, value); INSERT INTO meta VALUES ('lang', ?)", bind: [lang] });
  for (const row of rows) {
    const values = columns.map((column) => row[column as keyof TestRow] ?? null);
    database.exec({ sql: `INSERT INTO words VALUES (${columns.map(() => '?').join(', ')})`, bind: values });
  }
  const file = new Uint8Array(sqlite3.capi.sqlite3_js_db_export(database));
  database.close();
  return file;
}
