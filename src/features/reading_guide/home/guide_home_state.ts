/*
 * Turns the stored language and level into the query for the home list, and reloads that list when
 * either is chosen anew. The getters pass the stored language through what the list offers and
 * look the level up under the result, so the labels and the query agree.
 */
import type { ReadingGuideBrowseQuery } from '../../../data/reading_guide/guide_query.ts';
import type { ReadingGuidePreferences } from '../../../data/reading_guide/reading_guide_preferences.ts';
import type { HttpReadingGuideRepository } from '../../../data/reading_guide/reading_guide_repository.ts';
import { GuideScreenState } from '../guide_screen_state.ts';

/** The recommendations for the level and language that the reader chose. */
export class GuideHomeState extends GuideScreenState {
  constructor(
    repository: HttpReadingGuideRepository,
    private readonly _preferences: ReadingGuidePreferences,
    /** Asked at each load. */
    private readonly _screen: () => { readonly locale: string; readonly columns: number },
  ) {
    super({ repository, paging: 'batches' });
  }

  get effectiveLanguage(): string {
    return this.list.offered(this._preferences.language);
  }

  get effectiveLevel(): number | undefined {
    return this._preferences.levelFor(this.effectiveLanguage);
  }

  get hasOtherBatches(): boolean {
    const { loading, loadingMore, items, page } = this.list;
    // Without a page the total counts as 0 and this is false; 6 items of 120 give true, 6 of 6
    // false.
    return !loading && !loadingMore && items.length < (page?.total ?? 0);
  }

  /** Like `chooseLevel`, it holds at once and rejects when it can't be stored. */
  async chooseLanguage(language: string): Promise<void> {
    // Also returns while no publication is known, except for "", which stands for all languages.
    if (language !== '' && !this.list.publication?.languages.includes(language)) return;
    // Passes on the level already stored for that language, so that saving does not wipe it.
    await this._choose(language, this._preferences.levelFor(language));
  }

  chooseLevel(level: number | undefined): Promise<void> {
    return this._choose(this.effectiveLanguage, level);
  }

  protected _pageQuery(): ReadingGuideBrowseQuery {
    const { locale, columns } = this._screen();
    const { effectiveLanguage: language, effectiveLevel: level } = this;
    // Two full rows of the grid: 3 columns ask for 6 works, 5 for 10.
    return { view: 'home', language, level, locale, sort: 'recommended', limit: 2 * columns };
  }

  private _choose(language: string, level: number | undefined): Promise<void> {
    // Must come before the load, whose query reads the preferences. It is not awaited, so the new
    // works don't wait for the storing.
    const saving = this._preferences.save(language, level);
    void this.list.loadFirst();
    return saving;
  }
}
