import { AppScope } from '../../../app/app_scope.ts';
import { Endings } from '../../../common/async/endings.ts';
import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { clamp } from '../../../common/clamp.ts';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import { LatestLoad } from '../../../common/latest_load.ts';
import { isGone, SessionChangedException } from '../../../data/api/api_exception.ts';
import type { Bookmark } from '../../../data/notes/bookmark.ts';
import type { ReadingNote } from '../../../data/notes/reading_note.ts';
import { ownBookmarkStore } from '../../../data/notes/resolve_bookmark_store.ts';
import { listExcerpts, removeExcerpt } from '../../../data/vocab/book_excerpts.ts';
import type { VocabEntry } from '../../../data/vocab/vocab_entry.ts';
import { confirmWithDialog } from '../../../ui/layers/vuna_dialog.tsx';
import { showVunaToast } from '../../../ui/layers/vuna_toast.tsx';
import type { ViewContext } from '../../../ui/view_context.ts';
import { ReadingOwner } from '../reading_owner.ts';
import { NoteEditor } from './note_editor.ts';
import { bookmarkTitle, type NotesTab, notesTexts } from './notes_texts.ts';

export interface NotesOptions {
  readonly bookKey: string;
  readonly showBookmarks: boolean;
  /** 0 excerpts, 1 notes, 2 bookmarks. */
  readonly initialTab?: number | undefined;
  /** Something was deleted or edited; also told when the list has been closed meanwhile. */
  readonly onChanged?: () => void;
}

interface Source<T> {
  list(): Promise<readonly T[]>;
  remove(item: T): Promise<unknown>;
  searchText(item: T): string;
}

/** One tab's items. */
class NotesList<T extends { readonly id: string }> extends LatestLoad<readonly T[]> {
  constructor(
    onChange: () => void,
    private readonly _source: Source<T>,
  ) {
    super(onChange);
  }

  async reload(): Promise<boolean> {
    return (await this.load(() => this._source.list())) !== 'failed';
  }

  async remove(id: string): Promise<void> {
    const removed = this.value?.find((item) => item.id === id);
    if (removed) await this._source.remove(removed);
    this.set(this.value?.filter((item) => item.id !== id));
  }

  matching(query: string): readonly T[] {
    const wanted = query.toLowerCase();
    return (this.value ?? []).filter((item) => this._source.searchText(item).toLowerCase().includes(wanted));
  }
}

/** What a reader has collected in one book: listed, searched, edited and deleted. */
export class NotesState extends ChangeNotifier {
  readonly tabs: readonly NotesTab[];
  readonly excerpts: NotesList<VocabEntry>;
  readonly notes: NotesList<ReadingNote>;
  readonly bookmarks: NotesList<Bookmark>;
  private readonly _scope: AppScope;
  private readonly _owner: ReadingOwner;
  private readonly _endings = new Endings();
  private _tab: NotesTab;
  private _query = '';

  constructor(
    private readonly _context: ViewContext,
    private readonly _options: NotesOptions,
  ) {
    super();
    const { bookKey, showBookmarks, initialTab = 0 } = _options;
    const scope = (this._scope = AppScope.of(_context));
    const bookmarkStore = ownBookmarkStore(this._endings, bookKey, scope);
    const notify = () => this.notifyListeners();
    this.tabs = showBookmarks ? ['excerpts', 'notes', 'bookmarks'] : ['excerpts', 'notes'];
    this._tab = this.tabs[clamp(initialTab, 0, this.tabs.length - 1)]!;
    this._owner = this._endings.own(new ReadingOwner(scope.session));
    this._owner.addListener(notify);
    this.excerpts = new NotesList(notify, {
      list: () => listExcerpts(scope, bookKey),
      remove: (excerpt) => removeExcerpt(scope, bookKey, excerpt),
      searchText: ({ surface, gloss }) => `${surface} ${gloss}`,
    });
    this.notes = new NotesList(notify, {
      list: () => scope.notes.list(bookKey),
      remove: ({ id }) => scope.notes.remove(bookKey, id),
      searchText: ({ quote, body }) => `${quote} ${body}`,
    });
    this.bookmarks = new NotesList(notify, {
      list: () => bookmarkStore.list(bookKey),
      remove: ({ id }) => bookmarkStore.remove(bookKey, id),
      searchText: (bookmark) => bookmarkTitle(_context, bookmark),
    });
    void this.load();
  }

  /** False once the device has another reader. */
  get isCurrent(): boolean {
    return this._owner.isCurrent;
  }

  /** The book's, where the library knows it. */
  get language(): string | undefined {
    return this._scope.library.byKey(this._options.bookKey)?.lang;
  }

  get tab(): NotesTab {
    return this._tab;
  }

  /** One for all tabs. */
  get query(): string {
    return this._query;
  }

  readonly setTab = (tab: NotesTab): void => {
    this._tab = tab;
    this.notifyListeners();
  };

  readonly setQuery = (query: string): void => {
    this._query = query;
    this.notifyListeners();
  };

  async load(): Promise<void> {
    const loaded = await Promise.all(this.tabs.map((tab) => this[tab].reload()));
    const failed = this.tabs[loaded.lastIndexOf(false)];
    if (failed) this._toast(notesTexts(this._context, failed).notLoaded);
  }

  /** Asks first. */
  async delete(tab: NotesTab, id: string): Promise<void> {
    if (!this.isCurrent) return;
    const { tr } = this._context;
    const { question, notDeleted } = notesTexts(this._context, tab);
    const isSure = await confirmWithDialog(this._context, {
      title: question,
      text: tr('删除后无法恢复。', "This can't be undone."),
      confirmLabel: tr('删除', 'Delete'),
      danger: true,
      confirmKey: 'notes-delete-confirm',
    });
    if (!isSure || !this.isCurrent) return;
    try {
      await this[tab].remove(id);
      this._options.onChanged?.();
    } catch (error) {
      debugLog(`Not deleted from the ${tab}: ${describeError(error)}`);
      this._toast(notDeleted);
    }
  }

  edit({ id, cfi, quote, body }: ReadingNote): NoteEditor {
    const { bookKey, onChanged } = this._options;
    const { notes } = this._scope;
    return new NoteEditor(quote, body, notes.draft(bookKey, id), async (edited) => {
      // Closing the list ends no edit; another reader does.
      if (this._owner.hasEnded) throw new SessionChangedException();
      await notes.update(bookKey, id, edited).catch(async (error: unknown) => {
        // Another device has deleted it; what was written here stays.
        if (!isGone(error) || cfi === '') throw error;
        await notes.add(bookKey, edited, cfi, quote);
      });
      // Should the list not load now, it still says what was stored.
      this.notes.set(this.notes.value?.map((note) => (note.id === id ? note.copyWith({ body: edited.trim() }) : note)));
      void this.load();
      onChanged?.();
    });
  }

  override dispose(): void {
    this._endings.dispose();
    super.dispose();
  }

  private _toast(text: string): void {
    if (this.isCurrent) showVunaToast(this._context, text, { bottomClearance: 56 });
  }
}
