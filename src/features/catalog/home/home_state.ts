/*
 * Holds what the home page shows and decides when to load it again: on the first width, a changed
 * column count, a changed language or level, or a new session. All these lead to `load`, which
 * records the request, fetches the home and then the search keywords. `LatestLoad` lets only the
 * newest load set its value, so late replies do no harm. Language and level are not kept here but
 * read from the learning profile, and each change is passed on to the listeners.
 */
import type { CoreScope } from '../../../app/core_scope.ts';
import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { clamp } from '../../../common/clamp.ts';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import type { JsonObject } from '../../../common/json_values.ts';
import { LatestLoad } from '../../../common/latest_load.ts';
import type { BookSummary } from '../../../data/catalog/book_summary.ts';
import {
  type DiscoverLang,
  parseBookList,
  parseLanguages,
  parsePageNumber,
} from '../../../data/catalog/catalog_models.ts';
import type { SessionScope } from '../../../data/session/session_scope.ts';
import { AppLayout } from '../../../ui/app_layout.ts';
import { HotKeywords } from '../hot_keywords.ts';
import { parseSections } from '../parse_sections.ts';
import { type HomeSection, parseHomeSection } from './home_sections.ts';

/**
 * In milliseconds, counted from the last width that changed the number of recommendations.
 */
const resizeDelay = 250;

interface HomeRequest {
  readonly lang: string;
  readonly level: number | undefined;
  /** How many recommendations. */
  readonly size: number;
}

/**
 * Carries the request it answers, so its `size` can be compared with the one the width now wants.
 */
export interface Home extends HomeRequest {
  readonly languages: readonly DiscoverLang[];
  readonly sections: readonly HomeSection[];
  readonly isStoredCopy: boolean;
}

/** Two rows of recommendations. */
export function recommendSize(width: number): number {
  // 32 is taken off for the margins. A width of 1000 leaves 968, which holds six columns and gives
  // 12; the result stays between 6 and 24.
  const inner = width - 32;
  return inner < 600 ? 6 : clamp(2 * AppLayout.bookColumns(inner), 6, 24);
}

/** The catalogue's home for the learner's language and level, or its stored copy where the service can't be reached. */
export class HomeState extends ChangeNotifier {
  /**
   * Must stand before the fields below, since field initialisers run in order and three of them
   * take it.
   */
  private readonly _changed = () => this.notifyListeners();
  readonly keywords = new HotKeywords(this._changed);
  private readonly _home = new LatestLoad<Home | undefined>(this._changed);
  private readonly _batch = new LatestLoad<{ page: number; books: readonly BookSummary[] } | undefined>(this._changed);
  /**
   * The last known list, for the time when there is no home to take it from.
   */
  private _languages: readonly DiscoverLang[] = [];
  /**
   * Undefined until the first load. Each load sets a new object, and `reloadAfter` relies on that
   * identity.
   */
  private _asked: HomeRequest | undefined;
  private _size: number | undefined;
  private _resizing: ReturnType<typeof setTimeout> | undefined;
  private _account: SessionScope;

  constructor(private readonly _services: Pick<CoreScope, 'catalogRepository' | 'session' | 'learningProfile'>) {
    super();
    // The arrow functions at the end of the class already exist here, because fields are set
    // before the constructor's body goes on after `super()`. `dispose` removes the same two
    // functions.
    this._account = _services.session.scope;
    _services.session.addListener(this._onSession);
    _services.learningProfile.addListener(this._onProfile);
  }

  get lang(): string {
    return this._services.learningProfile.current;
  }

  get level(): number | undefined {
    return this._services.learningProfile.levelFor(this.lang);
  }

  get home(): Home | undefined {
    return this._home.value;
  }

  /** They stay while another language loads. */
  get languages(): readonly DiscoverLang[] {
    return this.home?.languages.length ? this.home.languages : this._languages;
  }

  get loading(): boolean {
    // Also true before the first request and during the resize delay, so the page shows a skeleton
    // and not an error.
    return !this._asked || this._home.loading || this._resizing !== undefined;
  }

  /** Other recommendations than those that came with the home. */
  get batch(): { readonly page: number; readonly books: readonly BookSummary[] } | undefined {
    return this._batch.value;
  }

  get canShowMore(): boolean {
    // Pages are counted in steps of `size`. With a home of 6 and a width that wants 12, page 2
    // would not follow on from what is shown.
    return this.home !== undefined && !this.home.isStoredCopy && this.home.size === this._size;
  }

  /** The first width starts the page. */
  resize(width: number): void {
    const size = recommendSize(width);
    if (size === this._size) return;
    this._size = size;
    if (!this._asked) return void this.load();
    clearTimeout(this._resizing);
    this._resizing = setTimeout(() => void this.load(), resizeDelay);
    // Setting the value it already has drops a load for the old size and keeps what is on the
    // screen.
    this._home.set(this.home);
    this._batch.set(this.batch);
  }

  async load(): Promise<void> {
    clearTimeout(this._resizing);
    // Must be cleared along with the timer, or `loading` would stay true.
    this._resizing = undefined;
    // A load asked for before the first width takes the smallest size.
    const request = { lang: this.lang, level: this.level, size: this._size ?? 6 };
    // Keywords belong to a language, so a change of level or size keeps them. The comparison needs
    // the old `_asked` and so comes before it is replaced.
    if (request.lang !== this._asked?.lang) this.keywords.set(undefined);
    this._asked = request;
    // Saved before the load, which clears the home at once when the language is another one.
    this._languages = this.languages;
    // Drops a batch under way but leaves the shown one until the new home is there.
    this._batch.set(this.batch);
    // After being overtaken it must touch nothing more, as the batch and the keywords now belong
    // to the newer load.
    if ((await this._home.load(() => this._fetch(request), request.lang)) === 'overtaken') return;
    this._batch.set(undefined);
    // No keywords are asked for after a stored copy, since the service has just failed to answer.
    if (this.home?.isStoredCopy === false) void this.keywords.fetch(this._services.catalogRepository, request.lang);
  }

  /** After the last batch comes the first again. */
  async showMore(): Promise<void> {
    if (!this.canShowMore) return;
    const { lang, level, size } = this.home!;
    const fetch = async (page: number) => {
      const reply = await this._services.catalogRepository.discoverRecommend(lang, level, page, size);
      const books = parseBookList(reply['books']);
      // Undefined for an empty page is what lets the `??` chain below go on.
      return books.length > 0 ? { page: parsePageNumber(reply, page), books } : undefined;
    };
    // The home's own books count as page 1, so the first call asks for page 2. If that page is
    // empty it asks for page 1, and if that is empty too the present batch stays.
    await this._batch.load(async () => (await fetch((this.batch?.page ?? 1) + 1)) ?? (await fetch(1)) ?? this.batch);
  }

  async selectLang(code: string): Promise<void> {
    // With a stored copy or no home, tapping the chosen language tries again.
    if (code === this.lang && this.home?.isStoredCopy === false) return;
    await this.reloadAfter(() => this._services.learningProfile.save(code));
  }

  /** Once, whether or not the action changes the profile. */
  async reloadAfter(action: () => Promise<void>): Promise<void> {
    // If the action changes the language or level, `_onProfile` has already started a load and
    // replaced `_asked`, so none is added, and this returns without waiting for that one. If the
    // action fails, nothing is loaded here.
    const asked = this._asked;
    await action();
    if (asked === this._asked) await this.load();
  }

  override dispose(): void {
    clearTimeout(this._resizing);
    this._services.session.removeListener(this._onSession);
    this._services.learningProfile.removeListener(this._onProfile);
    for (const load of [this._home, this._batch, this.keywords]) load.dispose();
    super.dispose();
  }

  private async _fetch(request: HomeRequest): Promise<Home | undefined> {
    const { lang, level, size } = request;
    const catalog = this._services.catalogRepository;
    // Service reply and stored copy go through the same parsers, so they differ only in
    // `isStoredCopy`.
    const read = (json: JsonObject, isStoredCopy: boolean) => ({
      ...request,
      languages: parseLanguages(json['languages']),
      sections: parseSections(json['sections'], parseHomeSection),
      isStoredCopy,
    });
    // Parsing is inside the `try` as well, so a reply that can't be read also leads to the stored
    // copy. With no copy the result is undefined, which the page shows as an error.
    try {
      return read(await catalog.discoverHome(lang, level, size), false);
    } catch (error) {
      debugLog(`The home did not come: ${describeError(error)}`);
      const copy = catalog.cachedHome(lang, level, size);
      return copy && read(copy, true);
    }
  }

  private readonly _onProfile = () => {
    // Before the first load a change needs no request, since that load will read the profile
    // anyway. Listeners are told in any case, because `lang` and `level` come straight from the
    // profile.
    if (this._asked && (this._asked.lang !== this.lang || this._asked.level !== this.level)) void this.load();
    this.notifyListeners();
  };

  private readonly _onSession = () => {
    const { session } = this._services;
    const before = this._account;
    // The session also notifies of changes that keep its epoch; those leave the home as it is.
    if (before.epoch === session.epoch) return;
    this._account = session.scope;
    // A load that began without a session has been waiting for this one.
    if (before.userId === undefined && this.loading) return;
    // Comes before the clearing, which takes away the home that `languages` reads from.
    this._languages = this.languages;
    // Takes away what was loaded for the previous account and drops its loads under way, so none
    // of it can appear under the new one.
    for (const load of [this._home, this._batch, this.keywords]) load.set(undefined);
    void this.load();
  };
}
