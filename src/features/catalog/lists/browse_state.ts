import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { LatestLoad } from '../../../common/latest_load.ts';
import { numberedPages, PagedList } from '../../../common/paged_list.ts';
import type { BookSummary } from '../../../data/catalog/book_summary.ts';
import { type BrowseMode, browseMode, type BrowseQuery } from '../../../data/catalog/browse_query.ts';
import type { HttpCatalogRepository } from '../../../data/catalog/catalog_repository.ts';
import {
  type DiscoverCategory,
  type DiscoverLang,
  parseBooksPage,
  parseCategories,
} from '../../../data/catalog/catalog_models.ts';

/** A filter is off while it is "all". */
export type BrowseFilters = Readonly<Record<'lang' | 'level' | 'category' | 'words' | 'sort', string>>;

const sent = (value: string) => (value === 'all' ? '' : value);

/** The books of a category, a level or an author, or the newest, narrowed by filters. */
export class BrowseState extends ChangeNotifier {
  readonly mode: BrowseMode;
  readonly list = new PagedList<BookSummary>(
    ({ id }) => id,
    () => this.notifyListeners(),
  );
  private readonly _tree = new LatestLoad<readonly DiscoverCategory[]>(() => this.notifyListeners());
  private readonly _start: BrowseFilters;
  private _filters: BrowseFilters;
  private _languages: readonly DiscoverLang[] = [];

  constructor(
    private readonly _catalog: Pick<HttpCatalogRepository, 'books' | 'categories'>,
    private readonly _query: BrowseQuery,
  ) {
    super();
    this.mode = browseMode(_query);
    const { lang = 'all', level = this.mode === 'level' ? 1 : 'all', category = 'all', sort = 'hot' } = _query;
    this._start = { lang, level: `${level}`, category, words: 'all', sort: this.mode === 'newBooks' ? 'new' : sort };
    this._filters = this._start;
    void this.change({});
  }

  get filters(): BrowseFilters {
    return this._filters;
  }

  /** The languages to choose from. */
  get languages(): readonly DiscoverLang[] {
    return this._languages;
  }

  get roots(): readonly DiscoverCategory[] {
    return this._tree.value ?? [];
  }

  /** What the chips of a category list offer, and the category that "all" stands for among them. */
  get branch(): { readonly whole: string; readonly parts: readonly DiscoverCategory[] } | undefined {
    const { category } = this._query;
    if (this.mode !== 'category' || this.roots.length === 0) return undefined;
    if (category === undefined) return { whole: 'all', parts: this.roots };
    const root =
      this.roots.find(({ id }) => id === category) ??
      this.roots.find(({ children }) => children.some(({ id }) => id === category));
    return root && { whole: root.id, parts: root.children };
  }

  async change(changes: Partial<BrowseFilters>): Promise<void> {
    this._loadMissingTree();
    const filters = (this._filters = { ...this._filters, ...changes });
    const source = numberedPages(async (page) => {
      const reply = await this._catalog.books({
        lang: sent(filters.lang),
        level: sent(filters.level),
        category: sent(filters.category),
        author: this._query.author ?? '',
        words: sent(filters.words),
        sort: filters.sort,
        page,
        facets: page === 1,
      });
      const { list, total, languages } = parseBooksPage(reply);
      // The reply to a chosen language names only that one, and would leave no way back.
      const narrowed = filters.lang !== 'all' && filters.lang !== this._start.lang;
      if (filters === this._filters && languages.length > 0 && !narrowed) this._languages = languages;
      return { items: list, total };
    });
    await this.list.loadFirst(source, filters);
  }

  clearFilters(): Promise<void> {
    const category = this.branch?.whole ?? this._start.category;
    return this.change({ ...this._start, category, sort: this.mode === 'newBooks' ? 'new' : 'hot' });
  }

  override dispose(): void {
    this.list.dispose();
    this._tree.dispose();
    super.dispose();
  }

  /** With each list until it has come: a page opened offline would otherwise stay without its categories. */
  private _loadMissingTree(): void {
    if (this.mode === 'author' || this._tree.value || this._tree.loading) return;
    void this._tree.load(async () => parseCategories(await this._catalog.categories(sent(this._start.lang))));
  }
}
