import { LatestLoad } from '../../common/latest_load.ts';
import type { HttpCatalogRepository } from '../../data/catalog/catalog_repository.ts';
import { parseHotKeywords } from '../../data/catalog/catalog_models.ts';

/** What others search for, as hints of a search bar. A failure or an empty answer leaves the last ones. */
export class HotKeywords extends LatestLoad<readonly string[]> {
  get texts(): readonly string[] {
    return this.value ?? [];
  }

  async fetch(catalog: Pick<HttpCatalogRepository, 'hot'>, lang: string): Promise<void> {
    await this.load(async () => {
      const texts = parseHotKeywords(await catalog.hot(lang));
      return texts.length > 0 ? texts : this.texts;
    });
  }
}
