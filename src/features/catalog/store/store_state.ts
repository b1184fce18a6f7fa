/*
 * Holds what the store shows for one language and starts its first load on construction. A load
 * fetches the store and parses languages, entries and sections together; once it has succeeded,
 * the hot keywords are fetched. Both loaders report through this object's notifyListeners, so a
 * view need listen only here.
 */
import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { LatestLoad } from '../../../common/latest_load.ts';
import type { HttpCatalogRepository } from '../../../data/catalog/catalog_repository.ts';
import {
  type DiscoverLang,
  type DiscoverStoreEntry,
  parseLanguages,
  parseStoreEntries,
} from '../../../data/catalog/catalog_models.ts';
import { HotKeywords } from '../hot_keywords.ts';
import { parseSections } from '../parse_sections.ts';
import { parseStoreSection, type StoreSection } from './store_sections.ts';

interface DiscoverStoreData {
  readonly languages: readonly DiscoverLang[];
  readonly entries: readonly DiscoverStoreEntry[];
  readonly sections: readonly StoreSection[];
}

/** The whole catalogue of one language, or of "all". What shows stays until the next has come. */
export class StoreState extends ChangeNotifier {
  readonly store = new LatestLoad<DiscoverStoreData>(() => this.notifyListeners());
  readonly keywords = new HotKeywords(() => this.notifyListeners());

  constructor(
    private readonly _catalog: Pick<HttpCatalogRepository, 'discoverStore' | 'hot'>,
    private _lang: string,
  ) {
    super();
    void this.load();
  }

  get lang(): string {
    return this._lang;
  }

  /**
   * Queries express "all" by leaving the language out, whereas discoverStore is given the word
   * itself.
   */
  get queryLang(): string | undefined {
    return this._lang === 'all' ? undefined : this._lang;
  }

  async load(lang = this._lang): Promise<void> {
    // Set before the request, so lang changes at once, and a later load() without an argument
    // repeats the language last asked for.
    this._lang = lang;
    const outcome = await this.store.load(async () => {
      const json = await this._catalog.discoverStore(lang);
      return {
        languages: parseLanguages(json['languages']),
        entries: parseStoreEntries(json['entries']),
        sections: parseSections(json['sections'], parseStoreSection),
      };
    });
    if (outcome === 'loaded') void this.keywords.fetch(this._catalog, this.queryLang ?? '');
  }

  override dispose(): void {
    // The loaders end before the notifier that they report to.
    this.store.dispose();
    this.keywords.dispose();
    super.dispose();
  }
}
