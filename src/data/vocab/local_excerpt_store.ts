/*
 * Keeps the excerpts of one book as one JSON list, in a record named after the owner and the book
 * key. `list`, `save` and `remove` go through `_run`, which finds the owner and runs the step
 * under a name made from the book key; a change reads the whole list and writes it anew.
 * `countByBook` stays outside of this and only peeks at the texts.
 */
import { asObject } from '../../common/json_values.ts';
import { peekRecords, readRecord } from '../records/older_form.ts';
import type { RecordStorage } from '../records/record_owner.ts';
import { RecordOwner, storeRecords } from '../records/record_owner.ts';
import { decodeStoredList, decodeStoredObjects } from '../records/stored_list.ts';
import type { SessionManager } from '../session/session_manager.ts';
import type { VocabDraft } from './vocab_draft.ts';
import { VocabEntry } from './vocab_entry.ts';

const problem = '本机摘录数据无效';
const refusal = '摘录保存失败';

/** The excerpts of books that only the device has, a list for each book. Make one wherever it is needed. */
export class LocalExcerptStore {
  constructor(
    private readonly _storage: RecordStorage,
    private readonly _session?: SessionManager,
  ) {}

  /** The newest first. */
  async list(bookKey: string): Promise<readonly VocabEntry[]> {
    return this._run(bookKey, async (key) => {
      return decodeStoredObjects(await readRecord(this._storage, key, refusal), problem).map(VocabEntry.fromJson);
    });
  }

  /** How many excerpts there are in those books that have any. */
  async countByBook(bookKeys: readonly string[]): Promise<ReadonlyMap<string, number>> {
    const owner = await RecordOwner.ofDevice(this._session);
    const keys = bookKeys.map((bookKey) => storageKey(owner, bookKey));
    const texts = await peekRecords(this._storage, storageKey(owner, ''), keys);
    // These reads don't go through `owner.run`, so the owner is checked here, after the waits and
    // before any text is used.
    owner.check();
    const counts = bookKeys.map((bookKey, index) => [bookKey, decodeStoredList(texts[index], problem).length] as const);
    // Books with a count of 0 are left out, so a caller must take a missing key as none.
    return new Map(counts.filter(([, count]) => count > 0));
  }

  /** Puts an excerpt first, in the place of the same text in the same language; a known translation stays. */
  async save(bookKey: string, draft: VocabDraft): Promise<void> {
    const { surface, sourceLang } = draft;
    await this._run(bookKey, async (key) => {
      const list = await this._read(key);
      // Compares the stored objects as they are, so items that aren't replaced are written back
      // with all their fields. An item that is no object matches nothing.
      const isSame = (item: unknown) => {
        const { surface: text, source_lang: lang } = asObject(item) ?? {};
        return text === surface && lang === sourceLang;
      };
      const { gloss, target_lang } = asObject(list.find(isSame)) ?? {};
      // The order of the spreads matters: `id`, `book_id` and `created_at` come last and win over
      // the draft, so a draft with book `x` saved under `imp_1` belongs to `imp_1`. An old gloss
      // comes back together with its `target_lang`, the language it is written in.
      const excerpt = {
        ...draft.toJson(),
        ...(draft.gloss === '' && gloss !== undefined && { gloss, target_lang }),
        id: `local:${sourceLang}:${surface}`,
        book_id: bookKey,
        created_at: new Date().toISOString(),
      };
      await this._write(key, [excerpt, ...list.filter((item) => !isSame(item))]);
    });
  }

  async remove(bookKey: string, id: string): Promise<void> {
    // An id that isn't there leaves the list the same, though it is written again.
    await this._run(bookKey, async (key) => {
      await this._write(
        key,
        (await this._read(key)).filter((item) => asObject(item)?.['id'] !== id),
      );
    });
  }

  private async _run<T>(bookKey: string, step: (key: string) => Promise<T>): Promise<T> {
    const owner = await RecordOwner.ofDevice(this._session);
    return owner.run(`excerpts ${bookKey}`, () => step(storageKey(owner, bookKey)));
  }

  private async _read(key: string): Promise<readonly unknown[]> {
    return decodeStoredList(await readRecord(this._storage, key, refusal), problem);
  }

  private _write(key: string, list: readonly unknown[]): Promise<void> {
    return storeRecords(this._storage.records, { [key]: JSON.stringify(list) }, refusal);
  }
}

/**
 * Owner `offline` and book `imp_1` give `vuna.excerpts.v2.offline.imp_1`. The book key stands
 * last, so an empty one gives the beginning shared by all lists of that owner, as `countByBook`
 * needs it.
 */
const storageKey = (owner: RecordOwner, bookKey: string) => `vuna.excerpts.v2.${owner.id}.${bookKey}`;
