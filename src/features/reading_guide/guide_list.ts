import { LatestLoad } from '../../common/latest_load.ts';
import type { GuideAuthor, ReadingGuideBrowsePage } from '../../data/reading_guide/guide_browse_page.ts';
import type { GuideItem } from '../../data/reading_guide/guide_item.ts';
import { filterKey, pageKey, type ReadingGuideBrowseQuery } from '../../data/reading_guide/guide_query.ts';
import {
  type HttpReadingGuideRepository,
  ReadingGuidePublicationChanged,
} from '../../data/reading_guide/reading_guide_repository.ts';
import type { ReadingGuideSnapshot } from '../../data/reading_guide/reading_guide_snapshot.ts';

export type GuideNotice = 'unavailable' | 'stale' | 'saved' | 'noBatch';

export interface GuideListOptions {
  readonly repository: HttpReadingGuideRepository;
  readonly query: () => ReadingGuideBrowseQuery;
  /** Batches replace each other, and the first follows the last. */
  readonly paging: 'batches' | 'appended';
  /** What the page before knew. */
  readonly publication?: ReadingGuideSnapshot | undefined;
  readonly onChange: () => void;
}

interface Listed {
  /** Stays with its rows: after a failed refresh their cursor may fit no other. */
  readonly query: ReadingGuideBrowseQuery;
  /** The last one that came. */
  readonly page: ReadingGuideBrowsePage;
  readonly items: readonly GuideItem[];
  readonly authors: readonly GuideAuthor[];
  /** That page is a stored one, in place of a further page that didn't come. */
  readonly saved?: boolean;
}

/** One list of the reading guide: a stored first page at once, then the service's, then further ones. */
export class GuideList {
  private readonly _listed: LatestLoad<Listed>;
  private _publication: ReadingGuideSnapshot | undefined;
  private _filters = '';
  private _asked: 'soon' | 'first' | 'next' = 'soon';

  constructor(private readonly _options: GuideListOptions) {
    this._publication = _options.publication;
    this._listed = new LatestLoad(() => {
      this._publication = this.page?.publication ?? this._publication;
      _options.onChange();
    });
  }

  /** Outlasts a change of filters, whose choices come from it. */
  get publication(): ReadingGuideSnapshot | undefined {
    return this._publication;
  }

  get page(): ReadingGuideBrowsePage | undefined {
    return this._listed.value?.page;
  }

  get items(): readonly GuideItem[] {
    return this._listed.value?.items ?? [];
  }

  get authors(): readonly GuideAuthor[] {
    return this._listed.value?.authors ?? [];
  }

  /** Changes when the rows are others from the top. */
  get identity(): string {
    return `${this._publication?.version} ${this._filters}`;
  }

  get loading(): boolean {
    return this._asked === 'soon' || (this._asked === 'first' && this._listed.loading);
  }

  get loadingMore(): boolean {
    return this._asked === 'next' && this._listed.loading;
  }

  get loadMoreFailed(): boolean {
    return this._asked === 'next' && this._listed.failure !== undefined;
  }

  get notice(): GuideNotice | undefined {
    if (this.loading || this.loadingMore) return undefined;
    if (this.loadMoreFailed) return this._options.paging === 'batches' ? 'noBatch' : undefined;
    if (this._listed.failure !== undefined) return this.page ? 'stale' : 'unavailable';
    return this._listed.value?.saved ? 'saved' : undefined;
  }

  /** The language itself, or "" for all where the publication has no works in it. */
  offered(language: string): string {
    const languages = this._publication?.languages ?? [];
    return languages.length === 0 || languages.includes(language) ? language : '';
  }

  async loadFirst(): Promise<void> {
    if ((await this._loadFirst()) !== 'overtaken') await this._followPublication();
  }

  async loadNext(): Promise<void> {
    const shown = this._listed.value;
    if (!shown || this.loading || this.loadingMore) return;
    if (this._options.paging === 'appended' && shown.page.nextCursor === undefined) return;
    this._asked = 'next';
    if ((await this._listed.load(() => this._after(shown))) === 'loaded') await this._followPublication();
  }

  /** Drops what is under way, since another first page will be asked for soon. */
  expectNewQuery(): void {
    this._asked = 'soon';
    this._listed.set(this._listed.value);
  }

  dispose(): void {
    this._listed.dispose();
  }

  private _loadFirst() {
    const query = this._options.query();
    this._filters = filterKey(pageKey(query));
    this._asked = 'first';
    return this._listed.load(async (_, showMeanwhile) => {
      const stored = this.page ? undefined : await this._options.repository.loadCachedPage(query);
      if (stored) showMeanwhile(listed(query, stored));
      return this._fetchFirst(query);
    }, this._filters);
  }

  /** The publication that has come may lack the language that was asked for. */
  private async _followPublication(): Promise<void> {
    if (filterKey(pageKey(this._options.query())) !== this._filters) await this._loadFirst();
  }

  private async _fetchFirst(query: ReadingGuideBrowseQuery): Promise<Listed> {
    const { repository } = this._options;
    const page = await repository.fetchPage(query).catch((error: unknown) => {
      // The reply may only have lost a race with one of a newer publication.
      if (error instanceof ReadingGuidePublicationChanged) return repository.fetchPage(query);
      throw error;
    });
    return listed(query, page);
  }

  /** A new publication starts the list again; its old rows stay until the new ones are there. */
  private async _after(shown: Listed): Promise<Listed> {
    const { query, page } = shown;
    const next = await this._fetchOrStored(query, page.nextCursor);
    if (next?.page.publication.version !== page.publication.version) {
      const first = await this._fetchFirst(query);
      // From a cache on the way, maybe. Shown, it would send the reader into the same refusal, without end.
      if (first.page.publication.version === page.publication.version) throw new ReadingGuidePublicationChanged();
      return first;
    }
    return this._options.paging === 'batches' ? next : append(shown, next);
  }

  /** Nothing when the cursor's publication is gone. */
  private async _fetchOrStored(
    query: ReadingGuideBrowseQuery,
    cursor: string | undefined,
  ): Promise<Listed | undefined> {
    const { repository } = this._options;
    try {
      return listed(query, await repository.fetchPage(query, cursor));
    } catch (error) {
      if (error instanceof ReadingGuidePublicationChanged) return undefined;
      const stored = await repository.loadCachedPage(query, cursor);
      if (!stored) throw error;
      return { ...listed(query, stored), saved: true };
    }
  }
}

function listed(query: ReadingGuideBrowseQuery, page: ReadingGuideBrowsePage): Listed {
  return { query, page, items: page.publication.items, authors: page.authorRows };
}

/** Each row shows once, and a page that brings nothing new ends the list. */
function append(shown: Listed, next: Listed): Listed {
  const items = next.items.filter(({ id }) => !shown.items.some((item) => item.id === id));
  const authors = next.authors.filter(({ key }) => !shown.authors.some((author) => author.key === key));
  const page = items.length + authors.length > 0 ? next.page : { ...next.page, nextCursor: undefined };
  return { ...next, page, items: [...shown.items, ...items], authors: [...shown.authors, ...authors] };
}
