/*
 * Turns the way a list was opened, its filters and its search text into the query for the guide's
 * pages. A change of filter reloads from the first page at once, while typing waits for a pause;
 * both end in the same refresh, which also cancels a waiting search. The inherited list does the
 * loading and holds the rows, and this class supplies the query through a protected method. The
 * options never change after construction, while filters and search text do.
 */
import type { ReadingGuideBrowseQuery } from '../../../data/reading_guide/guide_query.ts';
import type { HttpReadingGuideRepository } from '../../../data/reading_guide/reading_guide_repository.ts';
import type { ReadingGuideSnapshot } from '../../../data/reading_guide/reading_guide_snapshot.ts';
import { GuideScreenState } from '../guide_screen_state.ts';

const pageSize = 30;
/**
 * Milliseconds without typing before a search is sent.
 */
const searchDelay = 300;

export type GuideBrowseSection = 'books' | 'categories' | 'authors' | 'levels';

/** What a list was opened for; without any of it, all works. */
export interface GuideBrowseOptions {
  readonly section?: GuideBrowseSection;
  readonly level?: number;
  readonly category?: string;
  /** The id is "" for an author without a profile. */
  readonly author?: { readonly name: string; readonly id: string };
  /** Opened as a search. */
  readonly autofocus?: boolean;
}

/** What a list takes over from the page that opened it. */
export interface GuideOpener {
  readonly language: string;
  readonly publication: ReadingGuideSnapshot | undefined;
}

/** "" is a filter that is off. */
export interface GuideFilters {
  readonly language: string;
  readonly level: string;
  readonly category: string;
  readonly length: string;
  readonly sort: string;
}

/**
 * The language is empty here too, so clearing the filters also drops the language taken over from
 * the opener.
 */
const noFilters: GuideFilters = { language: '', level: '', category: '', length: '', sort: 'recommended' };

/** A list of works, authors or genres, with its filters and its search. */
export class GuideBrowseState extends GuideScreenState {
  readonly section: GuideBrowseSection;
  /**
   * Holds the language as chosen. Readers go through the getter below, which passes it through the
   * list first, so the choice itself isn't overwritten.
   */
  private _filters: GuideFilters;
  private _query = '';
  private _queryTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    repository: HttpReadingGuideRepository,
    readonly options: GuideBrowseOptions,
    { language, publication }: GuideOpener,
    private readonly _locale: () => string,
  ) {
    super({ repository, paging: 'appended', publication });
    const { section = 'books', level = '', category = '' } = options;
    this.section = section;
    // Author and genre lists start without a language. A level of 3 is kept as "3" and a missing
    // one as "", the form the filters use.
    const ofWorks = section === 'books' || section === 'levels';
    this._filters = { ...noFilters, language: ofWorks ? language : '', level: String(level), category };
  }

  get filters(): GuideFilters {
    return { ...this._filters, language: this.effectiveLanguage };
  }

  get effectiveLanguage(): string {
    return this.list.offered(this._filters.language);
  }

  get query(): string {
    return this._query;
  }

  /** By how the list was opened: the field must not come and go with the filters. */
  get hasSearch(): boolean {
    const { author, autofocus, category, level } = this.options;
    // Outside the books section only the author list can be searched. Within it, opening as a
    // search outweighs a category or level, but not an author.
    if (this.section !== 'books') return this.section === 'authors';
    return !author && (autofocus || (!category && !level));
  }

  /**
   * An arrow property, because it is handed on without its object, to the timer and to the view.
   * Cancelling the timer first keeps a waiting search from being sent a second time.
   */
  readonly refresh = (): Promise<void> => {
    this._stopWaiting();
    return this.list.loadFirst();
  };

  filter(change: Partial<GuideFilters>): void {
    this._filters = { ...this._filters, ...change };
    void this.refresh();
  }

  clearFilters(): void {
    // Emptied before the filters are reset, since that starts the request.
    this._query = '';
    this.filter(noFilters);
  }

  changeQuery(text: string): void {
    this._query = text;
    this._stopWaiting();
    this._queryTimer = setTimeout(this.refresh, searchDelay);
    // Tells the list right away, before the pause is over, so a further page for the old text is
    // no longer added.
    this.list.expectNewQuery();
  }

  submitQuery(): void {
    // Searches only while a pause is running; otherwise the text has already been sent, and
    // submitting it again would repeat the request.
    if (this._queryTimer !== undefined) void this.refresh();
  }

  override dispose(): void {
    // A timer left running would refresh a disposed state.
    this._stopWaiting();
    super.dispose();
  }

  /**
   * Authors and genres take the search text but no filters. An author's works take neither: they
   * are asked for by name and id alone.
   */
  protected _pageQuery(): ReadingGuideBrowseQuery {
    const { section, query } = this;
    const { author } = this.options;
    const common = { locale: this._locale(), sort: 'recommended', limit: pageSize };
    if (section === 'categories' || section === 'authors') return { ...common, view: section, query };
    if (author) return { ...common, view: 'books', author: author.name, authorId: author.id };
    // The level is split off because the query wants a number: "3" becomes 3, while "" becomes 0
    // and then undefined, which leaves the filter out. The filters are spread after the common
    // part, so their sort replaces the recommended one.
    const { level, ...filters } = this.filters;
    return { ...common, view: 'books', ...filters, level: Number(level) || undefined, query };
  }

  /**
   * The field must become undefined as well, because submitting reads it to tell whether a search
   * is waiting.
   */
  private _stopWaiting(): void {
    clearTimeout(this._queryTimer);
    this._queryTimer = undefined;
  }
}
