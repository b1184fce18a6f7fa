/*
 * Keeps up to ten recent search queries, newest first, through the storage of the base class;
 * blank ones are dropped both when added and when read.
 */
import { textForm } from '../../common/json_values.ts';
import { AccountHistory } from './account_history.ts';

const mostQueries = 10;

/** What the reader searched for last, each query once. */
export class SearchHistory extends AccountHistory<string> {
  get items(): readonly string[] {
    return this._items;
  }

  async add(text: string): Promise<void> {
    const query = text.trim();
    if (query === '') return;
    // A repeated query moves to the front instead of appearing twice: adding b to a, b gives b, a.
    // Queries that differ in case count as different.
    await this._change((items) => [query, ...items.filter((item) => item !== query)].slice(0, mostQueries));
  }

  protected override get _key(): string {
    return 'vuna.search.history.owner.v1';
  }

  protected override _decode(items: readonly unknown[]): readonly string[] {
    return items.map(textForm).filter((query) => query !== '');
  }

  protected override _encode(query: string): unknown {
    return query;
  }
}
