/*
 * Keeps the records in the database's `records` store, a row for each key. `find` reads in
 * batches, each in its own transaction, and fits the size of the next to the texts just read.
 */
import { clamp } from '../../common/clamp.ts';
import { sum } from '../../common/sum.ts';
import type { RecordChanges, Records } from './records.ts';
import type { WebDatabase } from './web_database.ts';

/** So many records are read at once: enough to be quick, few enough for the page to draw in between. */
const batch = { least: 32, most: 512, characters: 256_000 };

export class WebRecords implements Records {
  constructor(
    private readonly _database: WebDatabase,
    private readonly _beforeChange: () => void,
  ) {}

  get(key: string): Promise<string | undefined> {
    return this._database.read('records', (store) => store.get(key));
  }

  getAll(keys: readonly string[]): Promise<readonly (string | undefined)[]> {
    return this._database.read('records', (store) => Promise.all(keys.map((key) => store.get(key))));
  }

  async *find(prefix: string): AsyncGenerator<readonly [string, string]> {
    // Keys are compared by their UTF-16 units, so this end lies behind the keys that continue the
    // prefix with any lower unit.
    const end = `${prefix}\uffff`;
    let rest = IDBKeyRange.bound(prefix, end);
    let count = batch.least;
    for (;;) {
      const [keys, texts] = await this._database.read('records', (store) =>
        Promise.all([store.getAllKeys(rest, count), store.getAll(rest, count)]),
      );
      for (const [index, key] of keys.entries()) yield [key, texts[index]!];
      if (keys.length < count) return;
      // The batch was full, so `count` is the number of texts. A mean of 1,000 characters gives
      // 256 records next, 100 gives the most, 512, and 10,000 the least, 32.
      const meanLength = sum(texts.map(({ length }) => length)) / count;
      count = clamp(Math.floor(batch.characters / meanLength), batch.least, batch.most);
      // Leaves out the last key itself, which has been yielded already.
      rest = IDBKeyRange.bound(keys.at(-1)!, end, true);
    }
  }

  keys(): Promise<readonly string[]> {
    return this._database.read('records', (store) => store.getAllKeys());
  }

  async setAll(changes: RecordChanges): Promise<void> {
    this._beforeChange();
    await this._database.storeTogether('records', changes);
  }
}
