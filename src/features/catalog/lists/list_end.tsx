import type { PagedList } from '../../../common/paged_list.ts';
import { useNearEnd } from '../../../ui/lists/use_near_end.ts';

/** Stands behind a list's last item and asks for the next page when it comes near. */
export function ListEnd<T>({ list }: { readonly list: PagedList<T> }) {
  const end = useNearEnd(() => list.loadNext(), list.items, 400);
  return list.hasMore && <div ref={end} />;
}
