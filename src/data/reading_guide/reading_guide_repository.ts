import { StateError } from '../../common/errors.ts';
import type { JsonObject } from '../../common/json_values.ts';
import type { Records } from '../../platform/storage/records.ts';
import { type PublicCall, type PublicClient, RefusedPublicCall } from '../public/public_client.ts';
import type { ReadingGuideBrowsePage } from './guide_browse_page.ts';
import type { GuidePageCache } from './guide_page_cache.ts';
import { pageKey, queryParameters, type ReadingGuideBrowseQuery } from './guide_query.ts';

const browseCall: PublicCall = {
  path: '/reading-guide/browse',
  subject: '阅读推荐',
  timeout: 20_000,
  maxBytes: 16 * 2 ** 20,
};

/** The page asked for belongs to another publication than the present one. */
export class ReadingGuidePublicationChanged extends Error {
  override readonly name = 'ReadingGuidePublicationChanged';
}

/**
 * Fetches the reading guide page by page, and keeps the last pages for the time before and without a network.
 * It is made before the first screen, so its checks and its cache are loaded at first use.
 */
export class HttpReadingGuideRepository {
  private _cache: Promise<GuidePageCache> | undefined;
  /** Stored pages have no say here: they would lock out for good a publication that replaces one taken back. */
  private _newestSent = 0n;
  private _disposed = false;

  constructor(
    private readonly _client: PublicClient,
    private readonly _records: Records,
  ) {}

  async loadCachedPage(query: ReadingGuideBrowseQuery, cursor?: string): Promise<ReadingGuideBrowsePage | undefined> {
    return (await this._restoredCache()).use(pageKey(query, cursor));
  }

  async fetchPage(query: ReadingGuideBrowseQuery, cursor?: string): Promise<ReadingGuideBrowsePage> {
    const parameters = queryParameters(query);
    const json = await this._get(cursor === undefined ? parameters : { ...parameters, cursor });
    const page = (await import('./guide_browse_page.ts')).ReadingGuideBrowsePage.fromReply(json, query, cursor);
    const cache = await this._restoredCache();
    if (page.publication.version < this._newestSent) throw new ReadingGuidePublicationChanged();
    this._newestSent = page.publication.version;
    // What the reader searched for is not written down.
    cache.keep(pageKey(query, cursor), page, JSON.stringify(json), { persist: !('q' in parameters) });
    return page;
  }

  dispose(): void {
    this._disposed = true;
    this._cache = undefined;
    this._client.close();
  }

  private async _get(parameters: Record<string, string>): Promise<JsonObject> {
    this._check();
    try {
      return await this._client.get(browseCall, parameters);
    } catch (error) {
      this._check();
      throw error instanceof RefusedPublicCall && error.status === 409 ? new ReadingGuidePublicationChanged() : error;
    }
  }

  private async _restoredCache(): Promise<GuidePageCache> {
    const { GuidePageCache } = await import('./guide_page_cache.ts');
    this._check();
    const cache = await (this._cache ??= GuidePageCache.restore(this._records));
    this._check();
    return cache;
  }

  private _check(): void {
    if (this._disposed) throw new StateError('在线阅读推荐已关闭');
  }
}
