import { debugLog, describeError } from '../../common/debug_log.ts';
import { groupBy } from '../../common/group_by.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { asObject, asWholeNumber, decodeJson } from '../../common/json_values.ts';
import type { RecordChanges } from '../../platform/storage/records.ts';
import { ApiException, isGone, isRefusal } from '../api/api_exception.ts';
import type { HttpClient, HttpRequest } from '../api/http_client.ts';
import { isCatalogBook } from '../records/book_key.ts';
import { collectLearningPages } from '../records/collect_learning_pages.ts';
import { takeOver, withOlder } from '../records/older_form.ts';
import type { RecordStorage } from '../records/record_owner.ts';
import { RecordOwner, storeRecords } from '../records/record_owner.ts';
import { decodeStoredList, decodeStoredObjects, encodeStoredList } from '../records/stored_list.ts';
import type { ServiceCallOptions } from '../session/service_client.ts';
import { ServiceClient } from '../session/service_client.ts';
import type { SessionManager } from '../session/session_manager.ts';
import { ReadingNote } from './reading_note.ts';

const problem = '笔记格式无效';
const refusal = '笔记保存失败';

/** What was typed for a note and is not saved. */
export interface NoteDraft {
  text?: string | undefined;
}

/**
 * The reader's notes: those in catalogue books are at the service, all others on the device, a list for each book.
 * Without a session everything stays on the device.
 */
export class NoteRepository {
  private readonly _service: ServiceClient | undefined;
  /** By what they say, the idempotency keys of new notes that may have arrived although no reply has come. */
  private readonly _openKeys = new Map<string, string>();
  private readonly _drafts = new Map<string, NoteDraft>();

  constructor(
    private readonly _storage: RecordStorage,
    private readonly _session?: SessionManager,
    client?: HttpClient,
  ) {
    this._service = _session && new ServiceClient(_session, client);
  }

  /** The notes of one book. */
  async list(bookKey: string): Promise<readonly ReadingNote[]> {
    if (this._isCloud(bookKey)) return this._cloudNotes(await this._account(), { book_id: bookKey });
    const notes = await this._onDevice((owner) => this._read(owner, bookKey));
    return notes.toSorted(newestFirst);
  }

  /** Every note on the device, the newest first; then, if wanted, those at the service. */
  async listAll({ includeCloud }: { readonly includeCloud: boolean }): Promise<readonly ReadingNote[]> {
    const account = includeCloud && this._service ? await this._account() : undefined;
    const notes = await this._onDevice(async (owner) => {
      const all: ReadingNote[] = [];
      for await (const [, text] of this._storage.records.find(`${storageKey(owner)}.`)) all.push(...decode(text));
      return all.sort(newestFirst);
    });
    return account ? [...notes, ...(await this._cloudNotes(account, {}))] : notes;
  }

  /** How many of all those each book has. */
  async countByBook({ includeCloud }: { readonly includeCloud: boolean }): Promise<ReadonlyMap<string, number>> {
    const account = includeCloud && this._service ? await this._account() : undefined;
    const counts = await this._onDevice((owner) => this._counts(owner));
    for (const { bookId } of account ? await this._cloudNotes(account, {}) : []) {
      counts.set(bookId, (counts.get(bookId) ?? 0) + 1);
    }
    return counts;
  }

  /** Adds a note and gives it as it is stored. */
  async add(bookKey: string, body: string, cfi: string, quote: string): Promise<ReadingNote> {
    if (cfi === '' || quote.trim() === '' || body.trim() === '') throw new ApiException(400, '请选择原文并填写笔记');
    if (this._isCloud(bookKey)) {
      return this._addToCloud(await this._account(), { book_id: bookKey, cfi, quote, body: body.trim() });
    }
    return this._onDevice(async (owner) => {
      const id = crypto.randomUUID();
      const note = new ReadingNote({ id, bookId: bookKey, cfi, quote, body: body.trim(), createdAt: new Date() });
      await this._write(owner, bookKey, [note, ...(await this._read(owner, bookKey))]);
      return note;
    });
  }

  /** Of a stored note by its id, of a new one by its CFI. Lasts as long as the app runs: a form may be left by a slip. */
  draft(bookKey: string, place: string): NoteDraft {
    const key = [this._session?.localScope.userId, bookKey, place].join(' ');
    const draft = this._drafts.get(key) ?? {};
    this._drafts.set(key, draft);
    return draft;
  }

  async update(bookKey: string, id: string, body: string): Promise<void> {
    if (body.trim() === '') throw new ApiException(400, '笔记内容不能为空');
    if (this._isCloud(bookKey)) return void (await this._call('PATCH', [id], { body: { body: body.trim() } }));
    await this._onDevice(async (owner) => {
      const notes = await this._read(owner, bookKey);
      if (!notes.some((note) => note.id === id)) throw new ApiException(404, '笔记已不存在');
      const changed = notes.map((note) => (note.id === id ? note.copyWith({ body: body.trim() }) : note));
      await this._write(owner, bookKey, changed);
    });
  }

  async remove(bookKey: string, id: string): Promise<void> {
    if (this._isCloud(bookKey)) {
      try {
        await this._call('DELETE', [id]);
      } catch (error) {
        // Another device has deleted it.
        if (!isGone(error)) throw error;
      }
      return;
    }
    await this._onDevice(async (owner) => {
      const notes = await this._read(owner, bookKey);
      await this._write(
        owner,
        bookKey,
        notes.filter((note) => note.id !== id),
      );
    });
  }

  dispose(): void {
    this._service?.dispose();
  }

  private _isCloud(bookKey: string): boolean {
    return this._service !== undefined && isCatalogBook(bookKey);
  }

  private _account(): Promise<RecordOwner> {
    return RecordOwner.ofAccount(this._session!);
  }

  private async _addToCloud(account: RecordOwner, note: JsonObject): Promise<ReadingNote> {
    const write = JSON.stringify([account.id, note]);
    const earlierKey = this._openKeys.get(write);
    const idempotencyKey = earlierKey ?? crypto.randomUUID();
    this._openKeys.set(write, idempotencyKey);
    const call = this._call('POST', [], { body: note, idempotencyKey, scope: account.scope });
    const reply = await call.catch((error: unknown) => {
      // After any other failure the note may have arrived, and so it may after the refusal of a further try.
      if (isRefusal(error) && earlierKey) return note;
      if (isRefusal(error)) this._openKeys.delete(write);
      throw error;
    });
    const added = ReadingNote.fromJson(asObject(reply) ?? {});
    // To an earlier key the service repeats its first reply, although the note may have been deleted or edited since,
    // or the reason to refuse it may be gone.
    const present = earlierKey ? await this._cloudNotes(account, { book_id: added.bookId }) : [added];
    this._openKeys.delete(write);
    const stored = present.find(({ cfi, body }) => cfi === added.cfi && body === added.body);
    return stored ?? this._addToCloud(account, note);
  }

  private async _cloudNotes(
    account: RecordOwner,
    query: Readonly<Record<string, string>>,
  ): Promise<readonly ReadingNote[]> {
    const rows = await collectLearningPages(
      () => account.check(),
      (page) => this._call('GET', [], { query: page, scope: account.scope }),
      query,
    );
    return rows.map(ReadingNote.fromJson);
  }

  private async _call(
    method: HttpRequest['method'],
    path: string[],
    options: ServiceCallOptions = {},
  ): Promise<unknown> {
    return this._service!.call(method, ['notes', ...path], { refusal: '笔记同步失败', ...options });
  }

  private async _onDevice<T>(step: (owner: RecordOwner) => Promise<T>): Promise<T> {
    const owner = await RecordOwner.ofDevice(this._session);
    return owner.run('notes', async () => {
      await takeOver(this._storage, storageKey(owner), refusal, (text) => this._divide(owner, text));
      return step(owner);
    });
  }

  private async _read(owner: RecordOwner, bookKey: string): Promise<readonly ReadingNote[]> {
    return decode(await this._storage.records.get(`${storageKey(owner)}.${bookKey}`));
  }

  /** Kept beside the notes, as those of ten years are megabytes. Where they aren't kept, the notes are counted. */
  private async _counts(owner: RecordOwner): Promise<Map<string, number>> {
    const { records } = this._storage;
    const kept = asObject(decodeJson(await records.get(countsKey(owner))));
    if (kept) return new Map(Object.entries(kept).map(([bookKey, count]) => [bookKey, asWholeNumber(count)]));
    const counts = new Map<string, number>();
    const prefix = `${storageKey(owner)}.`;
    for await (const [key, text] of records.find(prefix)) {
      counts.set(key.slice(prefix.length), decodeStoredList(text, problem).length);
    }
    return counts;
  }

  private async _write(owner: RecordOwner, bookKey: string, notes: readonly ReadingNote[]): Promise<void> {
    // Another book's damaged list must not keep this note from being stored.
    const counts = await this._counts(owner).catch((error: unknown) => void debugLog(describeError(error)));
    const left = [...(counts?.set(bookKey, notes.length) ?? [])].filter(([, count]) => count > 0);
    const changes = {
      [`${storageKey(owner)}.${bookKey}`]: encode(notes),
      [countsKey(owner)]: left.length > 0 ? JSON.stringify(Object.fromEntries(left)) : undefined,
    };
    await storeRecords(this._storage.records, changes, refusal);
  }

  /** All notes were one list once. */
  private async _divide(owner: RecordOwner, text: string): Promise<RecordChanges> {
    const changes: Record<string, string | undefined> = { [countsKey(owner)]: undefined };
    for (const [bookKey, notes] of groupBy(decode(text), ({ bookId }) => bookId)) {
      const all = withOlder(await this._read(owner, bookKey), notes, ({ id }) => id);
      changes[`${storageKey(owner)}.${bookKey}`] = encode(all);
    }
    return changes;
  }
}

function storageKey({ id }: RecordOwner): string {
  return `vuna.notes.v1.${id}`;
}

function countsKey({ id }: RecordOwner): string {
  return `vuna.notes.counts.v1.${id}`;
}

function decode(text: string | undefined): readonly ReadingNote[] {
  return decodeStoredObjects(text, problem).map(ReadingNote.fromJson);
}

function encode(notes: readonly ReadingNote[]): string | undefined {
  return encodeStoredList(notes.map((note) => note.toJson()));
}

function newestFirst(a: ReadingNote, b: ReadingNote): number {
  return b.createdAt.getTime() - a.createdAt.getTime();
}
