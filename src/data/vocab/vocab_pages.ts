import type { Records } from '../../platform/records.ts';
import { asObject, asWholeNumber, decodeJson } from '../json_values.ts';
import { firstLetters } from '../records/first_letters.ts';
import type { RecordOwner } from '../records/record_owner.ts';
import { storeRecords } from '../records/record_owner.ts';
import { decodeStoredObjects } from '../records/stored_list.ts';
import { VocabEntry } from './vocab_entry.ts';
import type { VocabStats } from './vocab_repository.ts';

const pageSize = 50;

/** How much there is, and the number of the newest page, which is the highest; 0 when there is none. */
interface Head extends VocabStats {
  readonly page: number;
}

/**
 * One owner's vocabulary on the device: pages of entries, the newest first, and an index that tells on which page a
 * text is, so that a new word costs the same among twenty and among twenty thousand. For the steps of one queue only.
 */
export class VocabPages {
  private readonly _key: string;

  constructor(
    private readonly _records: Records,
    { id }: RecordOwner,
  ) {
    this._key = `vuna.reader.vocab.v1.${id}`;
  }

  async stats(): Promise<VocabStats> {
    const { total, sentences } = decodeHead(await this._records.get(`${this._key}.head`));
    return { total, sentences };
  }

  async newest(limit: number): Promise<readonly VocabEntry[]> {
    const entries: VocabEntry[] = [];
    let { page } = decodeHead(await this._records.get(`${this._key}.head`));
    for (; page > 0 && entries.length < limit; page--) {
      entries.push(...decodePage(await this._records.get(this._pageKey(page))));
    }
    return entries.slice(0, limit);
  }

  /** All excerpts, the newest first. */
  async excerpts(): Promise<readonly VocabEntry[]> {
    const pages: (readonly VocabEntry[])[] = [];
    for await (const [, text] of this._records.find(`${this._key}.page.`)) {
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
    const indexKey = this._indexKey(surface, language);
    const [headText, indexText] = await this._records.getAll([`${this._key}.head`, indexKey]);
    const head = decodeHead(headText);
    const index = decodeIndex(indexText);
    const knownPage = index.get(surface);
    const numbers = [head.page, ...(knownPage === undefined ? [] : [knownPage])];
    const texts = await this._records.getAll(numbers.map((number) => this._pageKey(number)));
    const pages = new Map(numbers.map((number, i) => [number, decodePage(texts[i])]));

    const isKnown = (entry: VocabEntry) => entry.surface === surface && entry.sourceLang === language;
    const known = pages.get(knownPage ?? 0)?.find(isKnown);
    const entry = make(known);
    for (const [number, entries] of pages) pages.set(number, entries.filter((other) => other !== known));
    const isFull = head.page === 0 || pages.get(head.page)!.length >= pageSize;
    const page = isFull ? head.page + 1 : head.page;
    pages.set(page, [entry, ...(isFull ? [] : pages.get(page)!)]);
    const nextHead = { ...counted(counted(head, known, -1), entry, 1), page };
    await this._store(nextHead, pages, indexKey, index.set(surface, page));
    return entry;
  }

  async remove(id: string): Promise<void> {
    for await (const [key, text] of this._records.find(`${this._key}.page.`)) {
      const entries = text.includes(id) ? decodePage(text) : [];
      const removed = entries.find((entry) => entry.id === id);
      if (!removed) continue;
      const { surface, sourceLang } = removed;
      const indexKey = this._indexKey(surface, sourceLang);
      const [headText, indexText] = await this._records.getAll([`${this._key}.head`, indexKey]);
      const index = decodeIndex(indexText);
      index.delete(surface);
      const rest = new Map([[Number(key.split('.').at(-1)), entries.filter((entry) => entry !== removed)]]);
      return this._store(counted(decodeHead(headText), removed, -1), rest, indexKey, index);
    }
  }

  private _pageKey(page: number): string {
    return `${this._key}.page.${String(page).padStart(6, '0')}`;
  }

  private _indexKey(surface: string, language: string): string {
    return `${this._key}.index.${language}.${firstLetters(surface)}`;
  }

  private async _store(
    head: Head,
    pages: ReadonlyMap<number, readonly VocabEntry[]>,
    indexKey: string,
    index: ReadonlyMap<string, number>,
  ): Promise<void> {
    const changes = Array.from(pages, ([page, entries]) => [
      this._pageKey(page),
      entries.length > 0 ? JSON.stringify(entries.map((entry) => entry.toJson())) : undefined,
    ]);
    changes.push([`${this._key}.head`, JSON.stringify(head)]);
    changes.push([indexKey, index.size > 0 ? JSON.stringify([...index]) : undefined]);
    await storeRecords(this._records, Object.fromEntries(changes), '本机查词记录保存失败');
  }
}

function counted(head: Head, entry: VocabEntry | undefined, change: 1 | -1): Head {
  if (!entry) return head;
  return { ...head, total: head.total + change, sentences: head.sentences + (entry.isExcerpt ? change : 0) };
}

function decodeHead(text: string | undefined): Head {
  const { page, total, sentences } = asObject(decodeJson(text)) ?? {};
  return { page: asWholeNumber(page), total: asWholeNumber(total), sentences: asWholeNumber(sentences) };
}

function decodePage(text: string | undefined): readonly VocabEntry[] {
  return decodeStoredObjects(text, '本机查词记录格式损坏').map(VocabEntry.fromJson);
}

function decodeIndex(text: string | undefined): Map<string, number> {
  return new Map(text === undefined ? [] : (JSON.parse(text) as [string, number][]));
}
