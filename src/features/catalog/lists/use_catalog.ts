/*
 * Lets a page load from the catalog with one hook call, either a single reply or a list of
 * numbered pages. Both hooks build a loader, start it at once through started and leave it to
 * useOwned; reload starts that same loader again.
 */
import { CoreScope } from '../../../app/core_scope.ts';
import type { JsonObject } from '../../../common/json_values.ts';
import { LatestLoad } from '../../../common/latest_load.ts';
import { numberedPages, PagedList } from '../../../common/paged_list.ts';
import type { HttpCatalogRepository } from '../../../data/catalog/catalog_repository.ts';
import { parseTotal } from '../../../data/catalog/catalog_models.ts';
import { useOwned } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';

/** For a page that shows one reply; it is asked for when the page opens. */
export function useCatalogReply<T>(fetch: (catalog: HttpCatalogRepository) => Promise<T>) {
  const { catalogRepository } = CoreScope.of(useViewContext());
  // The outcome is dropped, because pages read the loader's value and loading instead.
  const start = async (load: LatestLoad<T>) => void (await load.load(() => fetch(catalogRepository)));
  const reply = useOwned(() => started(new LatestLoad<T>(), start));
  return { value: reply.value, loading: reply.loading, reload: () => start(reply) };
}

/** For a page that shows one list without filters. */
export function useCatalogList<T extends { readonly id: string }>(
  fetch: (catalog: HttpCatalogRepository, page: number) => Promise<JsonObject>,
  parse: (list: unknown) => readonly T[],
) {
  const { catalogRepository } = CoreScope.of(useViewContext());
  // Each start builds a new source, so a reload begins again at the first page.
  const start = (list: PagedList<T>) =>
    list.loadFirst(
      numberedPages(async (page) => {
        const reply = await fetch(catalogRepository, page);
        // The parsed items go to parseTotal along with the reply, as they do for the rankings.
        const items = parse(reply['list']);
        return { items, total: parseTotal(reply, items) };
      }),
    );
  // Items are told apart by their id, which is why T must have one.
  const list = useOwned(() => started(new PagedList<T>(({ id }) => id), start));
  return { list, reload: () => start(list) };
}

/**
 * Doesn't wait for the load: the loader is returned while its first request may still be under
 * way.
 */
function started<L>(loader: L, start: (loader: L) => Promise<unknown>): L {
  void start(loader);
  return loader;
}
