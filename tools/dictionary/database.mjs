import sqlite3InitModule from '@sqlite.org/sqlite-wasm';

const sqlite3 = await sqlite3InitModule();

/** A dictionary file; each row is [word, phonetic, translation, lemma, examples], with null for what is missing. */
export function dictionaryFile(meta, rows) {
  const db = new sqlite3.oo1.DB(':memory:');
  // So large that one read leads to a word, once the first page is known.
  db.exec(`PRAGMA page_size = 16384;
    CREATE TABLE words (
      word TEXT PRIMARY KEY, phonetic TEXT, translation TEXT, lemma TEXT, examples TEXT
    ) WITHOUT ROWID;
    CREATE TABLE meta (key TEXT PRIMARY KEY, value TEXT) WITHOUT ROWID;
    BEGIN`);
  for (const pair of Object.entries(meta)) db.exec({ sql: 'INSERT INTO meta VALUES (?, ?)', bind: pair });
  const insert = db.prepare('INSERT INTO words VALUES (?, ?, ?, ?, ?)');
  for (const row of rows) insert.bind(row).stepReset();
  insert.finalize();
  db.exec('COMMIT; VACUUM');
  const bytes = sqlite3.capi.sqlite3_js_db_export(db);
  db.close();
  return bytes;
}
