/*
 * Keeps the waiting drafts of an account in one record, each with an id of its own. Every public
 * method runs under the owner's queue name `vocabulary`, so the read and the write of one change
 * aren't parted by another. `add` and `drop` both read the list, work out a new one and write it
 * whole.
 */
import { FormatError } from '../../common/errors.ts';
import { asObject } from '../../common/json_values.ts';
import { readRecord } from '../records/older_form.ts';
import type { RecordOwner, RecordStorage } from '../records/record_owner.ts';
import { storeRecords } from '../records/record_owner.ts';
import { decodeStoredList, encodeStoredList } from '../records/stored_list.ts';
import { VocabDraft, vocabIdentity } from './vocab_draft.ts';

const refusal = '生词队列保存失败';

export interface QueuedVocab {
  readonly id: string;
  readonly draft: VocabDraft;
}

/** The drafts that wait for the service, a list for each account, the oldest first. */
export class VocabQueue {
  constructor(private readonly _storage: RecordStorage) {}

  items(owner: RecordOwner): Promise<readonly QueuedVocab[]> {
    return owner.run('vocabulary', () => this._read(owner));
  }

  /** Puts a draft last; of those of one word or excerpt only the latest waits. */
  add(owner: RecordOwner, draft: VocabDraft): Promise<void> {
    return owner.run('vocabulary', async () => {
      // The same text can wait twice, once as a word and once as an excerpt. A replaced draft gets
      // a new id, so dropping by the id of the earlier one doesn't take away the later.
      const others = (await this._read(owner)).filter((item) => vocabIdentity(item.draft) !== vocabIdentity(draft));
      await this._write(owner, [...others, { id: crypto.randomUUID(), draft }]);
    });
  }

  drop(owner: RecordOwner, isDone: (item: QueuedVocab) => boolean): Promise<void> {
    return owner.run('vocabulary', async () => {
      const items = await this._read(owner);
      const rest = items.filter((item) => !isDone(item));
      // If nothing was done, nothing is written.
      if (rest.length < items.length) await this._write(owner, rest);
    });
  }

  private async _read(owner: RecordOwner): Promise<readonly QueuedVocab[]> {
    const items = decodeStoredList(await readRecord(this._storage, keyOf(owner), refusal), '生词队列格式无效');
    return items.map((item) => {
      const { id, draft } = asObject(item) ?? {};
      const fields = asObject(draft);
      // One bad item fails the whole read, so `add` and `drop` stop before they could write a list
      // without it.
      if (typeof id !== 'string' || id === '' || !fields) throw new FormatError('生词队列项无效');
      return { id, draft: VocabDraft.fromJson(fields) };
    });
  }

  private _write(owner: RecordOwner, items: readonly QueuedVocab[]): Promise<void> {
    const text = encodeStoredList(items.map(({ id, draft }) => ({ id, draft: draft.toJson() })));
    return storeRecords(this._storage.records, { [keyOf(owner)]: text }, refusal);
  }
}

function keyOf({ id }: RecordOwner): string {
  return `vuna.vocab.pending.v2.${id}`;
}
