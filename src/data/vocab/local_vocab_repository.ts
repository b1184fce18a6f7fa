import { groupBy } from '../../common/group_by.ts';
import { ApiException } from '../api/api_exception.ts';
import { guestData, markKept } from '../reading/guest_data.ts';
import type { ReadingStorage } from '../reading/reading_records.ts';
import { RecordOwner, storeRecords } from '../records/record_owner.ts';
import { decodeStoredObjects } from '../records/stored_list.ts';
import type { SessionManager } from '../session/session_manager.ts';
import type { VocabDraft } from './vocab_draft.ts';
import { VocabEntry } from './vocab_entry.ts';
import type { VocabRepository, VocabSentenceBook, VocabStats } from './vocab_repository.ts';

const pageSize = 50;

/** Entries that are stored together, the newest first. */
interface Page {
  readonly key: string;
  readonly entries: readonly VocabEntry[];
}

/**
 * The vocabulary of the edition that keeps it on the device, one for each reader. It is read when it is first needed and
 * stays in memory; a new word stores its page only.
 */
export class LocalVocabRepository implements VocabRepository {
  private _list: { readonly owner: string; pages: readonly Page[] } | undefined;

  constructor(
    private readonly _session: SessionManager,
    private readonly _storage: ReadingStorage,
  ) {}

  /** Puts a word first. One that is there already keeps its id, its first time and what the draft doesn't say. */
  async add(draft: VocabDraft): Promise<VocabEntry> {
    const { surface, sourceLang, targetLang, entryType } = draft;
    if (surface.trim() === '') throw new RangeError('词条不能为空');
    return this._run(async (pages, owner) => {
      const known = entriesOf(pages).find((entry) => entry.surface === surface && entry.sourceLang === sourceLang);
      const entry = new VocabEntry({
        ...{ surface, sourceLang, targetLang, entryType },
        id: known?.id ?? `local_${crypto.randomUUID()}`,
        gloss: draft.gloss || (known?.gloss ?? ''),
        bookId: draft.bookId ?? known?.bookId,
        contextSentence: draft.contextSentence ?? known?.contextSentence ?? '',
        contextCfi: draft.contextCfi ?? known?.contextCfi ?? '',
        createdAt: known?.createdAt ?? new Date(),
      });
      await this._save(owner, pages, withFirst(owner, without(pages, entry.id), entry));
      return entry;
    });
  }

  async delete(id: string): Promise<void> {
    await this._run((pages, owner) => this._save(owner, pages, without(pages, id)));
  }

  async list(limit: number): Promise<readonly VocabEntry[]> {
    if (limit < 0) throw new RangeError('limit');
    return this._run(async (pages) => entriesOf(pages).slice(0, limit));
  }

  async stats(): Promise<VocabStats> {
    return this._run(async (pages, owner) => {
      const entries = entriesOf(pages);
      guestData.markOwnerHasVocab(owner.id, entries.length > 0);
      return { total: entries.length, sentences: entries.filter(({ isExcerpt }) => isExcerpt).length };
    });
  }

  async sentenceBooks(): Promise<readonly VocabSentenceBook[]> {
    const excerpts = await this._run(async (pages) => entriesOf(pages).filter(({ isExcerpt }) => isExcerpt));
    const books = groupBy(excerpts, ({ bookId }) => bookId);
    return Array.from(books, ([bookId = '', { length: count }]) => ({ bookId, count })).filter(({ bookId }) => bookId !== '');
  }

  async excerptsForBook(bookId: string): Promise<readonly VocabEntry[]> {
    return this._run(async (pages) => entriesOf(pages).filter((entry) => entry.isExcerpt && entry.bookId === bookId));
  }

  async flushPending(): Promise<number> {
    return 0;
  }

  async pendingCount(): Promise<number> {
    return 0;
  }

  dispose(): void {}

  private async _run<T>(step: (pages: readonly Page[], owner: RecordOwner) => Promise<T>): Promise<T> {
    const owner = RecordOwner.of(this._session, this._session.localScope);
    if (!owner) throw new ApiException(40100, '请先恢复账号');
    return owner.run('vocabulary', async () => {
      owner.check();
      if (this._list?.owner !== owner.id) this._list = { owner: owner.id, pages: await this._read(owner) };
      return step(this._list.pages, owner);
    });
  }

  private async _read(owner: RecordOwner): Promise<readonly Page[]> {
    const pages: Page[] = [];
    for await (const [key, text] of this._storage.records.find(`${storageKey(owner)}.`)) {
      pages.push({ key, entries: decodeStoredObjects(text, '本机查词记录格式损坏').map(VocabEntry.fromJson) });
    }
    return pages.reverse();
  }

  private async _save(owner: RecordOwner, before: readonly Page[], pages: readonly Page[]): Promise<void> {
    const changed = pages.filter((page) => !before.includes(page));
    const texts = changed.map(({ key, entries }) => [key, entries.length > 0 ? encode(entries) : undefined]);
    await storeRecords(this._storage.records, Object.fromEntries(texts), '本机查词记录保存失败');
    this._list!.pages = pages.filter(({ entries }) => entries.length > 0);
    const has = this._list!.pages.length > 0;
    guestData.markOwnerHasVocab(owner.id, has);
    await markKept(this._storage.preferences, owner.id, 'words', has);
  }
}

function storageKey({ id }: RecordOwner): string {
  return `vuna.reader.vocab.v1.${id}`;
}

function entriesOf(pages: readonly Page[]): readonly VocabEntry[] {
  return pages.flatMap(({ entries }) => entries);
}

function without(pages: readonly Page[], id: string): readonly Page[] {
  const has = ({ entries }: Page) => entries.some((entry) => entry.id === id);
  return pages.map((page) => (has(page) ? { ...page, entries: page.entries.filter((entry) => entry.id !== id) } : page));
}

/** Newer pages have higher numbers in their keys. */
function withFirst(owner: RecordOwner, pages: readonly Page[], entry: VocabEntry): readonly Page[] {
  const [newest, ...older] = pages;
  if (newest && newest.entries.length < pageSize) return [{ ...newest, entries: [entry, ...newest.entries] }, ...older];
  const number = newest ? Number(newest.key.split('.').at(-1)) + 1 : 1;
  return [{ key: `${storageKey(owner)}.${String(number).padStart(6, '0')}`, entries: [entry] }, ...pages];
}

function encode(entries: readonly VocabEntry[]): string {
  return JSON.stringify(entries.map((entry) => entry.toJson()));
}
