/*
 * Stores entries in numbered pages, next to a head with the counts and the highest page number,
 * and index parts that lead from a text to its page. A change reads the records it touches, works
 * out new ones and passes head, pages and index parts to `storeRecords` in a single call, so that
 * they stay in step. Nothing is cached between calls: two changes at once would both start from
 * the same head, and one would undo the other. `takeOver` has to run first, or entries in the
 * older form are missed.
 */
import { debugLog, describeError } from '../../common/debug_log.ts';
import { asObject, asWholeNumber, decodeJson } from '../../common/json_values.ts';
import type { RecordChanges } from '../../platform/storage/records.ts';
import { guestData, markKept } from '../records/guest_data.ts';
import { takeOver, withOlder } from '../records/older_form.ts';
import type { RecordOwner, RecordStorage } from '../records/record_owner.ts';
import { storeRecords } from '../records/record_owner.ts';
import { decodeStoredObjects, encodeStoredList } from '../records/stored_list.ts';
import { VocabEntry } from './vocab_entry.ts';
import type { VocabStats } from './vocab_repository.ts';

const pageSize = 50;
/**
 * The most pages that `newest` reads in one go: 32 pages of 50 are up to 1600 entries.
 */
const pagesAtOnce = 32;
const refusal = '本机查词记录保存失败';

/** How much there is, and the number of the newest page, which is the highest; 0 when there is none. */
interface Head extends VocabStats {
  readonly page: number;
}

type Pages = Map<number, readonly VocabEntry[]>;
/** By text, the page on which it is. */
type Index = Map<string, number>;

/**
 * One owner's vocabulary on the device: pages of entries, the newest first, and an index that tells on which page a
 * text is, so that a new word costs the same among twenty and among twenty thousand. For the steps of one queue only.
 */
export class VocabPages {
  private readonly _key: string;

  constructor(
    private readonly _storage: RecordStorage,
    private readonly _owner: RecordOwner,
  ) {
    this._key = `vuna.reader.vocab.v1.${_owner.id}`;
  }

  async stats(): Promise<VocabStats> {
    const { total, sentences } = await this._head();
    // The counts are right whether or not the mark can be stored, so a failure here is logged and
    // doesn't reach the caller.
    await this._markKept(total > 0).catch((error: unknown) => debugLog(describeError(error)));
    return { total, sentences };
  }

  async newest(limit: number): Promise<readonly VocabEntry[]> {
    const entries: VocabEntry[] = [];
    let { page } = await this._head();
    while (page > 0 && entries.length < limit) {
      // Asks for as many pages as would do if all were full. Removals leave shorter ones, so the
      // loop may go round again: with 20, 50 and 49 entries and a limit of 100, two pages give 70
      // and a third is read. An infinite limit goes down to page 1, at most 32 pages a time.
      const length = Math.min(page, pagesAtOnce, Math.ceil((limit - entries.length) / pageSize));
      const keys = Array.from({ length }, (_, i) => this._pageKey(page - i));
      entries.push(...(await this._storage.records.getAll(keys)).flatMap(decodePage));
      page -= length;
    }
    return entries.slice(0, limit);
  }

  /** All excerpts, the newest first. */
  async excerpts(): Promise<readonly VocabEntry[]> {
    const pages: (readonly VocabEntry[])[] = [];
    // Relies on the pages coming by rising key, that is the oldest page first. Reversing the pages
    // is then enough, since the entries within a page are already the newest first.
    for await (const [, text] of this._storage.records.find(`${this._key}.page.`)) {
      pages.push(decodePage(text).filter(({ isExcerpt }) => isExcerpt));
    }
    return pages.reverse().flat();
  }

  /** Puts the entry first that `make` makes of the known one with the same text in the same language. */
  async put(
    surface: string,
    language: string,
    make: (known: VocabEntry | undefined) => VocabEntry,
  ): Promise<VocabEntry> {
    const { records } = this._storage;
    const indexKey = this._indexKey(surface, language);
    const [headText, indexText] = await records.getAll([`${this._key}.head`, indexKey]);
    const head = decodeHead(headText);
    const index = decodeIndex(indexText);
    const knownPage = index.get(surface);
    // Only the newest page and the one with the known entry are needed. If they are the same page,
    // the map below keeps it once.
    const numbers = [head.page, ...(knownPage === undefined ? [] : [knownPage])];
    const texts = await records.getAll(numbers.map((number) => this._pageKey(number)));
    const pages: Pages = new Map(numbers.map((number, i) => [number, decodePage(texts[i])]));

    const isKnown = (entry: VocabEntry) => entry.surface === surface && entry.sourceLang === language;
    const known = pages.get(knownPage ?? 0)?.find(isKnown);
    const entry = make(known);
    // The known entry leaves its page before the page is measured. A text saved again from a
    // newest page of 50 leaves 49 there, so it goes back onto that page and no new one is begun.
    for (const [number, entries] of pages)
      pages.set(
        number,
        entries.filter((other) => other !== known),
      );
    // With 50 others on page 1, the entry starts page 2 alone; with 49 it goes to the front of
    // page 1. Without any page, number 0 leads to page 1.
    const isFull = head.page === 0 || pages.get(head.page)!.length >= pageSize;
    const page = isFull ? head.page + 1 : head.page;
    pages.set(page, [entry, ...(isFull ? [] : pages.get(page)!)]);
    // Takes the known entry out of the counts and puts the new one in. The total stays the same
    // for a known text, while `sentences` changes if the entry has become an excerpt or ceased to
    // be one.
    const nextHead = { ...counted(counted(head, known, -1), entry, 1), page };
    // Marked before the entry is stored: if the work stops in between, there is a mark without a
    // word, not a word without a mark.
    await this._markKept(true);
    const changes = this._changesTo(nextHead, pages, new Map([[indexKey, index.set(surface, page)]]));
    await storeRecords(records, changes, refusal);
    return entry;
  }

  async remove(id: string): Promise<void> {
    const { records } = this._storage;
    for await (const [key, text] of records.find(`${this._key}.page.`)) {
      // A page is decoded only if its raw text contains the id. The exact comparison follows,
      // because the same characters could stand in another field.
      const entries = text.includes(id) ? decodePage(text) : [];
      const removed = entries.find((entry) => entry.id === id);
      if (!removed) continue;
      const indexKey = this._indexKey(removed.surface, removed.sourceLang);
      const index = decodeIndex(await records.get(indexKey));
      index.delete(removed.surface);
      // The page number is read back from the key: `000003` at its end gives 3.
      const rest = new Map([[Number(key.split('.').at(-1)), entries.filter((entry) => entry !== removed)]]);
      // Only the counts go down. The head keeps its page number even if that page is now empty,
      // and `newest` simply passes over it.
      const head = counted(await this._head(), removed, -1);
      await storeRecords(records, this._changesTo(head, rest, new Map([[indexKey, index]])), refusal);
      // Sets the marks again from the new total, so they are taken back when the last entry goes.
      await this.stats();
      return;
    }
  }

  /** Divides the older form, in which all entries were one list, the newest first. */
  async takeOver(): Promise<void> {
    await takeOver(this._storage, this._key, refusal, async (text) => {
      const { page: lastPage } = await this._head();
      const identityOf = ({ sourceLang, surface }: VocabEntry) => `${sourceLang} ${surface}`;
      // Entries that are already in pages are joined with the older list by language and text, the
      // same identity that `put` uses.
      const entries = withOlder(await this.newest(Infinity), decodePage(text), identityOf);
      // Every existing page starts out empty, so that one which isn't filled again below is
      // cleared and its entries don't appear twice.
      const pages: Pages = new Map(Array.from({ length: lastPage }, (_, i) => [i + 1, []]));
      const indexes = new Map<string, Index>();
      // Goes from the oldest to the newest, so that only the highest page can be partly filled. Of
      // 120 entries the oldest 50 go to page 1 and the newest 20 to page 3; putting each in front
      // keeps a page the newest first.
      for (const [i, entry] of entries.toReversed().entries()) {
        const page = 1 + Math.floor(i / pageSize);
        pages.set(page, [entry, ...(pages.get(page) ?? [])]);
        const indexKey = this._indexKey(entry.surface, entry.sourceLang);
        indexes.set(indexKey, (indexes.get(indexKey) ?? new Map<string, number>()).set(entry.surface, page));
      }
      const page = Math.ceil(entries.length / pageSize);
      const head = { page, total: entries.length, sentences: entries.filter(({ isExcerpt }) => isExcerpt).length };
      await this._markKept(head.total > 0);
      return this._changesTo(head, pages, indexes);
    });
  }

  private async _head(): Promise<Head> {
    return decodeHead(await this._storage.records.get(`${this._key}.head`));
  }

  /**
   * The zeros make the order of the keys that of the pages: `000002` comes before `000010`, while
   * a plain `2` would come after `10`.
   */
  private _pageKey(page: number): string {
    return `${this._key}.page.${String(page).padStart(6, '0')}`;
  }

  private _indexKey(surface: string, language: string): string {
    return `${this._key}.index.${language}.${firstLetters(surface)}`;
  }

  private _changesTo(head: Head, pages: Pages, indexes: ReadonlyMap<string, Index>): RecordChanges {
    return Object.fromEntries([
      [`${this._key}.head`, JSON.stringify(head)],
      ...Array.from(pages, ([page, entries]) => [
        this._pageKey(page),
        encodeStoredList(entries.map((entry) => entry.toJson())),
      ]),
      ...Array.from(indexes, ([key, index]) => [key, encodeStoredList([...index])]),
    ]) as RecordChanges;
  }

  private async _markKept(has: boolean): Promise<void> {
    guestData.markOwnerHasVocab(this._owner.id, has);
    await markKept(this._storage.preferences, this._owner.id, 'words', refusal, has);
  }
}

function counted(head: Head, entry: VocabEntry | undefined, change: 1 | -1): Head {
  if (!entry) return head;
  return { ...head, total: head.total + change, sentences: head.sentences + (entry.isExcerpt ? change : 0) };
}

/**
 * Without a stored head everything is 0, from which `put` begins page 1.
 */
function decodeHead(text: string | undefined): Head {
  const { page, total, sentences } = asObject(decodeJson(text)) ?? {};
  return { page: asWholeNumber(page), total: asWholeNumber(total), sentences: asWholeNumber(sentences) };
}

function decodePage(text: string | undefined): readonly VocabEntry[] {
  return decodeStoredObjects(text, '本机查词记录格式损坏').map(VocabEntry.fromJson);
}

function decodeIndex(text: string | undefined): Index {
  return new Map(text === undefined ? [] : (JSON.parse(text) as [string, number][]));
}

/** Words that begin alike share a part of the index. */
function firstLetters(text: string): string {
  // `Bank` and ` banker` both give `ban`; the index part itself holds the exact texts. Spreading
  // splits by code points, so a character outside the basic plane isn't cut in half.
  return [...text.trim().toLowerCase()].slice(0, 3).join('');
}
