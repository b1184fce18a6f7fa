/*
 * Holds all that the search page shows and carries out what the reader does there. A typed text
 * goes through change, which matches the shelf at once and asks for suggestions after a pause; a
 * submitted one goes through submit and search, which make a new SearchResults. Both first pass
 * _takeText, which drops whatever belonged to the old text. The loaders and results share one
 * callback that tells the listeners. The owner must call dispose at the end.
 */
import { CoreScope } from '../../../app/core_scope.ts';
import { openLibraryBook } from '../../../app/open_library_book.ts';
import { openBookDetail, openBrowse } from '../../../app/routes.tsx';
import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { debugLog, describeError, logFailure } from '../../../common/debug_log.ts';
import { LatestLoad } from '../../../common/latest_load.ts';
import type { BookSummary } from '../../../data/catalog/book_summary.ts';
import {
  type DiscoverCategory,
  parseCategories,
  parseHotKeywords,
  parseRankedBooks,
  type SearchRankedBook,
} from '../../../data/catalog/catalog_models.ts';
import type { LibraryBook } from '../../../data/library/library_book.ts';
import { confirmWithDialog } from '../../../ui/layers/vuna_dialog.tsx';
import { showVunaToast } from '../../../ui/layers/vuna_toast.tsx';
import type { ViewContext } from '../../../ui/view_context.ts';
import { matchShelfBooks } from './search_match.ts';
import { parseSuggestItems, type SearchSuggestItem } from './search_replies.ts';
import { SearchResults } from './search_results.ts';

/**
 * Milliseconds without a keystroke before suggestions are asked for.
 */
const typingPause = 250;
const fallbackSize = 5;

export type ResultTab = 'all' | 'books' | 'authors';

/**
 * The neutral value of each filter. The menus compare with these to tell whether a filter is
 * active.
 */
export const unsetFilters = { lang: '', level: '', category: '', sort: 'relevance' };
export type SearchFilters = Readonly<typeof unsetFilters>;

export interface HotBoard {
  readonly keywords: readonly string[];
  readonly books: readonly SearchRankedBook[];
}

/** The catalogue's search: idle with an empty field, suggesting while the reader types, with results once asked. */
export class SearchState extends ChangeNotifier {
  /**
   * Must stay above the loaders: fields are set in order, and they take this function as they are
   * made.
   */
  private readonly _changed = () => this.notifyListeners();
  readonly hot = new LatestLoad<HotBoard>(this._changed);
  readonly categories = new LatestLoad<readonly DiscoverCategory[]>(this._changed);
  readonly suggestions = new LatestLoad<readonly SearchSuggestItem[]>(this._changed);
  /** As it stands in the field. */
  text = '';
  shelfMatches: readonly LibraryBook[] = [];
  shelfExpanded = false;
  tab: ResultTab = 'all';
  /** They outlive a query. */
  filters: SearchFilters = unsetFilters;
  /** From a submitted query until the field changes. */
  results: SearchResults | undefined;
  /** How often a query was submitted. */
  submits = 0;
  private readonly _scope: CoreScope;
  private readonly _lang: string;
  private _pause: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly _context: ViewContext) {
    super();
    const { catalogRepository: catalog, learningProfile, searchHistory } = (this._scope = CoreScope.of(_context));
    // Read once, so every request of this state uses the same language; an empty string stands for
    // none.
    this._lang = learningProfile.currentLang ?? '';
    regardless(searchHistory.load());
    void this.hot.load(async () => {
      const reply = await catalog.hot(this._lang);
      return { keywords: parseHotKeywords(reply), books: parseRankedBooks(reply['books']) };
    });
    void this.categories.load(async () => parseCategories(await catalog.categories(this._lang)));
  }

  get query(): string {
    return this.text.trim();
  }

  /**
   * Results come first, since the text stays in the field while they show.
   */
  get phase(): 'idle' | 'typing' | 'results' {
    if (this.results) return 'results';
    return this.query === '' ? 'idle' : 'typing';
  }

  readonly change = (text: string): void => {
    this._takeText(text);
    const { query } = this;
    if (query === '') return;
    // Keeps the query of this keystroke, whatever the field holds when the timer fires.
    const suggest = async () => parseSuggestItems(await this._scope.catalogRepository.suggest(this._lang, query));
    // The next change clears this timer in _takeText, so 's' and 'sn' in quick succession ask only
    // for 'sn'.
    this._pause = setTimeout(() => void this.suggestions.load(suggest), typingPause);
  };

  readonly submit = (text: string): void => {
    if (text.trim() === '') return;
    // Must come before the history is saved and the search starts, as both read the query from the
    // text.
    this._takeText(text.trim());
    this._saveHistory();
    this.tab = 'all';
    this.submits++;
    this.search();
  };

  /** Asks for the first page anew. */
  readonly search = (): void => {
    // A copy for all pages of this search; a later filter gets a new search and can't alter it.
    const query = { q: this.query, ...this.filters };
    this.results?.dispose();
    this.results = new SearchResults(this._scope.catalogRepository, query, this._loadFallback, this._changed);
    this.notifyListeners();
  };

  /**
   * Merges into a new object, so the filters not named keep their values and unsetFilters is never
   * written to.
   */
  applyFilter(change: Partial<SearchFilters>): void {
    this.filters = { ...this.filters, ...change };
    this.search();
  }

  readonly selectTab = (tab: ResultTab): void => {
    this.tab = tab;
    this.notifyListeners();
  };

  readonly expandShelf = (): void => {
    this.shelfExpanded = true;
    this.notifyListeners();
  };

  readonly openCatalogBook = ({ id }: { readonly id: string }): void => {
    this._saveHistory();
    this._reportClick(id);
    void openBookDetail(this._context, id);
  };

  readonly openShelfBook = (book: LibraryBook): void => {
    this._saveHistory();
    // A book without a catalogue id has nothing to report.
    if (book.bookId !== undefined) this._reportClick(book.bookId);
    // The match is as old as the query; the book may have been read or downloaded since.
    openLibraryBook(this._context, this._scope.library.byId(book.id) ?? book);
  };

  openSuggest({ type, id, text }: SearchSuggestItem): void {
    // Saved before submit replaces the text, so that tapping 'Broth' after typing 'soup' keeps
    // both in the history.
    this._saveHistory();
    if (type === 'book') this.openCatalogBook({ id });
    else if (type === 'author') void openBrowse(this._context, { title: text, author: id });
    else if (type === 'category') void openBrowse(this._context, { title: text, category: id });
    else this.submit(text);
  }

  readonly confirmClearHistory = async (): Promise<void> => {
    const { tr } = this._context;
    const isConfirmed = await confirmWithDialog(this._context, {
      title: tr('清空搜索历史？', 'Clear search history?'),
      text: tr('清空后无法恢复。', "This can't be undone."),
      confirmLabel: tr('清空', 'Clear'),
      danger: true,
    });
    if (!isConfirmed) return;
    // A failure ends here with a toast, so the promise still resolves for the caller.
    await this._scope.searchHistory.clear().catch((error: unknown) => {
      debugLog(`The searches were not cleared: ${describeError(error)}`);
      showVunaToast(this._context, tr('清空失败，请重试', 'Could not clear the history. Try again.'));
    });
  };

  override dispose(): void {
    // A timer left running would start a load on the disposed suggestions.
    clearTimeout(this._pause);
    for (const load of [this.hot, this.categories, this.suggestions, this.results]) load?.dispose();
    super.dispose();
  }

  /**
   * Clears all that was derived from the old text. The pending timer goes first, and the old
   * results are disposed before they are let go, so that neither brings back an outdated answer. A
   * blank text matches no shelf book. The filters are left as they are.
   */
  private _takeText(text: string): void {
    clearTimeout(this._pause);
    this.text = text;
    this.results?.dispose();
    this.results = undefined;
    this.shelfMatches = matchShelfBooks(this._scope.library.onShelfBooks, text);
    this.shelfExpanded = false;
    // Also keeps a reply still under way for the old text from showing.
    this.suggestions.set(undefined);
  }

  /**
   * The catch stands after the parsing, so a failure in either turns to the hot board, or to an
   * empty list if that hasn't loaded. The slice then holds both sources to 5 books.
   */
  private readonly _loadFallback = async (): Promise<readonly BookSummary[]> => {
    const ranked = await this._scope.catalogRepository
      .ranking('hot', this._lang, fallbackSize)
      .then((reply) => parseRankedBooks(reply['list']))
      .catch(() => this.hot.value?.books ?? []);
    return ranked.slice(0, fallbackSize).map(({ book }) => book);
  };

  private _saveHistory(): void {
    regardless(this._scope.searchHistory.add(this.query));
  }

  /**
   * A click counts only with a book and a query, so one from the idle page is not reported.
   */
  private _reportClick(bookId: string): void {
    if (bookId !== '' && this.query !== '') regardless(this._scope.catalogRepository.searchClick(bookId, this.query));
  }
}

/** The history and the reports are a courtesy: no search waits for them or fails with them. */
function regardless(work: Promise<void>): void {
  work.catch(logFailure('Beside a search'));
}
