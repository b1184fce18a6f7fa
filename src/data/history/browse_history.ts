/*
 * Keeps the books a reader looked at as a list, newest visit first. `record` hands the base class
 * a function that makes the next list from the current one, while `_decode` and `_encode`
 * translate between entries and their stored JSON. The month count takes such a list and needs no
 * history object.
 */
import { dayKey } from '../../common/format/format_date.ts';
import { parseIsoTime } from '../../common/format/iso_time.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { objectsOf, textForm } from '../../common/json_values.ts';
import { AccountHistory } from './account_history.ts';

const mostEntries = 300;

/** A book that was opened or looked at. */
export class BrowseEntry {
  constructor(
    readonly id: string,
    readonly title: string,
    readonly author: string,
    readonly coverUrl: string,
    readonly at: Date,
  ) {}

  /**
   * A time that can't be parsed becomes the start of 1970, so the entry is kept rather than lost.
   * It uses no `this`, which lets `_decode` pass it to `map` unbound.
   */
  static fromJson(this: void, json: JsonObject): BrowseEntry {
    const { id, title, author, coverUrl, at } = json;
    const time = parseIsoTime(textForm(at)) ?? new Date(0);
    return new BrowseEntry(textForm(id), textForm(title), textForm(author), textForm(coverUrl), time);
  }

  toJson(): JsonObject {
    const { id, title, author, coverUrl, at } = this;
    return { id, title, author, coverUrl, at: at.toISOString() };
  }
}

export interface BrowsedBook {
  readonly id: string;
  readonly title: string;
  readonly author: string;
  readonly coverUrl: string;
}

/** The books that the reader looked at, each once a day. */
export class BrowseHistory extends AccountHistory<BrowseEntry> {
  get entries(): readonly BrowseEntry[] {
    return this._items;
  }

  async record({ id, title, author, coverUrl }: BrowsedBook): Promise<void> {
    if (id === '') return;
    await this._change((entries) => {
      const now = new Date();
      // Only a visit to the same book on the same day gives way: a, b, a within one day leaves a,
      // b, but b on the next day is added beside the older b. The new entry goes in front before
      // the cut, so a 301st entry pushes out the last one.
      const others = entries.filter((entry) => entry.id !== id || dayKey(entry.at) !== dayKey(now));
      return [new BrowseEntry(id, title, author, coverUrl, now), ...others].slice(0, mostEntries);
    });
  }

  protected override get _key(): string {
    return 'vuna.browse.owner.v1';
  }

  protected override _decode(items: readonly unknown[]): readonly BrowseEntry[] {
    return objectsOf(items)
      .map(BrowseEntry.fromJson)
      .filter(({ id }) => id !== '');
  }

  protected override _encode(entry: BrowseEntry): unknown {
    return entry.toJson();
  }
}

/** How many different books were looked at in the local month of a date. */
export function distinctBooksInMonth(entries: readonly BrowseEntry[], date = new Date()): number {
  const monthOf = (time: Date) => dayKey(time).slice(0, 7);
  const books = entries.filter(({ id, at }) => id !== '' && monthOf(at) === monthOf(date)).map(({ id }) => id);
  return new Set(books).size;
}
