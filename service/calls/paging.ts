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
