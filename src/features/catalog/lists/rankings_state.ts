/*
 * Holds the chosen language and ranking, and loads in two steps: first the rankings of the
 * language, then the books of one of them. A new language repeats both steps, a new ranking only
 * the second. The languages to choose from load on their own, beside these steps. The three
 * loaders report through one shared callback, so listeners hear of a change in any of them.
 */
import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { LatestLoad } from '../../../common/latest_load.ts';
import { numberedPages, PagedList } from '../../../common/paged_list.ts';
import type { HttpCatalogRepository } from '../../../data/catalog/catalog_repository.ts';
import {
  defaultLanguages,
  type DiscoverLang,
  type DiscoverRankingMeta,
  parseLanguages,
  parseRankedBooks,
  parseRankingMetas,
  parseTotal,
  type SearchRankedBook,
} from '../../../data/catalog/catalog_models.ts';

/** The rankings of one language, or of "all", and the books of the chosen one. */
export class RankingsState extends ChangeNotifier {
  /**
   * Must stay above the loaders: fields are initialised in order, and each loader takes the
   * callback when it is built.
   */
  private readonly _changed = () => this.notifyListeners();
  readonly list = new PagedList<SearchRankedBook>(({ book }) => book.id, this._changed);
  private readonly _metas = new LatestLoad<readonly DiscoverRankingMeta[]>(this._changed);
  private readonly _languages = new LatestLoad<readonly DiscoverLang[]>(this._changed);
  private _lang: string;
  private _key: string | undefined;

  constructor(
    private readonly _catalog: Pick<HttpCatalogRepository, 'discoverStore' | 'rankings' | 'ranking'>,
    lang: string | undefined,
    private readonly _firstKey: string | undefined,
  ) {
    super();
    // A missing or blank language counts as "all".
    this._lang = lang?.trim() || 'all';
    void this._languages.load(async () => parseLanguages((await _catalog.discoverStore('all'))['languages']));
    void this.load();
  }

  get lang(): string {
    return this._lang;
  }

  /**
   * The defaults stand in until the reply has come, and also when it names no languages.
   */
  get languages(): readonly DiscoverLang[] {
    return this._languages.value?.length ? this._languages.value : defaultLanguages;
  }

  get rankings(): readonly DiscoverRankingMeta[] {
    return this._metas.value ?? [];
  }

  get selected(): DiscoverRankingMeta | undefined {
    return this.rankings.find(({ key }) => key === this._key);
  }

  get loading(): boolean {
    return this._metas.loading || this.list.loadingFirst;
  }

  /**
   * A loaded list rules failure out, so a later page that fails doesn't turn the whole page into
   * an error.
   */
  get failed(): boolean {
    return !this.list.loaded && (this.list.failure ?? this._metas.failure) !== undefined;
  }

  /**
   * The old books go first, so that they don't stand under a new language. Any outcome but
   * "loaded" ends here, without asking for books.
   */
  async load(): Promise<void> {
    this.list.clear();
    const outcome = await this._metas.load(async () =>
      parseRankingMetas(await this._catalog.rankings(this._queryLang)),
    );
    if (outcome !== 'loaded') return;
    // The key the page was opened with comes first, then the first ranking; a tab chosen since is
    // not kept over a change of language. If the service names no rankings, the opening key is
    // still tried.
    const key = (this.rankings.find((ranking) => ranking.key === this._firstKey) ?? this.rankings[0])?.key;
    await this.select(key ?? this._firstKey);
  }

  async selectLang(code: string): Promise<void> {
    if (code === this._lang) return;
    this._lang = code;
    await this.load();
  }

  /**
   * Without a key the list just stays cleared.
   */
  async select(key: string | undefined): Promise<void> {
    this._key = key;
    this.list.clear();
    if (key === undefined) return;
    // Fixed here for the pages to come, so that a list never mixes languages if the choice changes
    // meanwhile.
    const lang = this._queryLang;
    await this.list.loadFirst(
      numberedPages(async (page, before) => {
        const reply = await this._catalog.ranking(key, lang, 20, page);
        // The number of books already there lets the parser count on where ranks are missing:
        // after 20 books the next is 21.
        const items = parseRankedBooks(reply['list'], before.length);
        return { items, total: parseTotal(reply, items) };
      }),
    );
  }

  override dispose(): void {
    for (const load of [this.list, this._metas, this._languages]) load.dispose();
    super.dispose();
  }

  /**
   * The catalog's ranking calls take an empty string where the state says "all".
   */
  private get _queryLang(): string {
    return this._lang === 'all' ? '' : this._lang;
  }
}
