/*
 * Answers all questions about the vocabulary from records on the device and sends nothing. Each
 * method that touches entries goes through `_run`, which takes the owner from the session's local
 * scope, makes a new `VocabPages` and hands it to one step. They share the queue name
 * `vocabulary`, as `VocabPages` needs its steps one after another.
 */
import { groupBy } from '../../common/group_by.ts';
import { ApiException } from '../api/api_exception.ts';
import { serviceCode } from '../api/service_code.ts';
import type { RecordStorage } from '../records/record_owner.ts';
import { RecordOwner } from '../records/record_owner.ts';
import type { SessionManager } from '../session/session_manager.ts';
import type { VocabDraft } from './vocab_draft.ts';
import { VocabEntry } from './vocab_entry.ts';
import { VocabPages } from './vocab_pages.ts';
import type { VocabRepository, VocabSentenceBook, VocabStats } from './vocab_repository.ts';

/** The vocabulary of the edition that keeps it on the device, one for each reader. */
export class LocalVocabRepository implements VocabRepository {
  constructor(
    private readonly _session: SessionManager,
    private readonly _storage: RecordStorage,
  ) {}

  /** Puts a word first. One that is there already keeps its id, its first time and what the draft doesn't say. */
  async add(draft: VocabDraft): Promise<VocabEntry> {
    const { surface, sourceLang } = draft;
    if (surface.trim() === '') throw new RangeError('词条不能为空');
    // An undefined value would wipe out the known one in the spread below, so such fields are
    // dropped first. Empty strings stay and do replace; only the gloss is handled apart, where
    // `||` takes an empty one as not said.
    const said = Object.fromEntries(Object.entries(draft).filter(([, value]) => value !== undefined));
    return this._run((pages) =>
      pages.put(surface, sourceLang, (known) => {
        return new VocabEntry({
          ...known,
          ...said,
          id: known?.id ?? `local_${crypto.randomUUID()}`,
          gloss: draft.gloss || (known?.gloss ?? ''),
          createdAt: known?.createdAt ?? new Date(),
        });
      }),
    );
  }

  async delete({ id }: VocabEntry): Promise<void> {
    await this._run((pages) => pages.remove(id));
  }

  async list(limit: number): Promise<readonly VocabEntry[]> {
    if (limit < 0) throw new RangeError('limit');
    return this._run((pages) => pages.newest(limit));
  }

  async stats(): Promise<VocabStats> {
    return this._run((pages) => pages.stats());
  }

  async sentenceBooks(): Promise<readonly VocabSentenceBook[]> {
    const books = groupBy(await this._run((pages) => pages.excerpts()), ({ bookId }) => bookId);
    // Excerpts without a book share one group, whose missing key becomes an empty string and is
    // filtered out. The counts can therefore add up to less than `stats().sentences`.
    return Array.from(books, ([bookId = '', { length: count }]) => ({ bookId, count })).filter(
      ({ bookId }) => bookId !== '',
    );
  }

  async excerptsForBook(bookId: string): Promise<readonly VocabEntry[]> {
    return (await this._run((pages) => pages.excerpts())).filter((entry) => entry.bookId === bookId);
  }

  /**
   * `add` stores directly, so no draft ever waits here.
   */
  async flushPending(): Promise<number> {
    return 0;
  }

  async pendingCount(): Promise<number> {
    return 0;
  }

  dispose(): void {}

  private async _run<T>(step: (pages: VocabPages) => Promise<T>): Promise<T> {
    const owner = RecordOwner.of(this._session, this._session.localScope);
    if (!owner) throw new ApiException(serviceCode.notSignedIn, '请先恢复账号');
    return owner.run('vocabulary', async () => {
      // The step may have waited for its turn, so the owner is checked once more before any record
      // is read.
      owner.check();
      const pages = new VocabPages(this._storage, owner);
      // Comes before the step, so that every step finds the entries in pages, even if they were
      // stored in the older form.
      await pages.takeOver();
      return step(pages);
    });
  }
}
