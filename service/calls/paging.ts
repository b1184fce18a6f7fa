/** One page of a list that is read by cursor, as "page_size" and "cursor" ask for it. */
export function pageOf<T>(
  rows: readonly T[],
  query: URLSearchParams,
): { list: readonly T[]; has_more: boolean; next_cursor: string } {
  const from = Number(query.get('cursor') ?? 0);
  const next = from + Math.min(Number(query.get('page_size') ?? 20), 200);
  const hasMore = next < rows.length;
  return { list: rows.slice(from, next), has_more: hasMore, next_cursor: hasMore ? String(next) : '' };
}

/** One page of a list whose pages count from 1, as "page" and "size" ask for it. */
export function numberedPage<T>(
  rows: readonly T[],
  query: URLSearchParams,
  size = Number(query.get('size') ?? 20),
): { list: readonly T[]; total: number; page: number } {
  const page = Number(query.get('page') ?? 1);
  return { list: rows.slice((page - 1) * size, page * size), total: rows.length, page };
}
