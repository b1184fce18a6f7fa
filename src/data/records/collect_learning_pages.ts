/*
 * Gathers a paged list by following the cursor from reply to reply. The rows are handed over only
 * when the last page has been accepted, so the caller gets the whole list or an exception. A reply
 * is tested in a fixed order: its rows, the total, the paging fields, and whether it leads on.
 */
import type { JsonObject } from '../../common/json_values.ts';
import { asObject } from '../../common/json_values.ts';
import { ApiException } from '../api/api_exception.ts';
import { serviceCode } from '../api/service_code.ts';

const pageSize = 200;
const mostRequests = 100;
const mostRows = 10_000;
const longestCursor = 2048;

const problem = (message: string) => new ApiException(serviceCode.invalidInput, message);
const tooMany = () => problem('阅读记录过多，请按书籍筛选后重试');
const badPaging = () => problem('阅读记录分页信息无效，请重试');

/**
 * Reads a whole list that the service gives page by page. A reply that would have it go round for ever, grow without
 * end or lose rows ends it. `check` throws once the account has changed.
 */
export async function collectLearningPages(
  check: () => void,
  fetch: (query: Readonly<Record<string, string>>) => Promise<unknown>,
  base: Readonly<Record<string, string>> = {},
): Promise<readonly JsonObject[]> {
  const rows: JsonObject[] = [];
  const seen = new Set<string>();
  let cursor: string | undefined;
  for (let request = 0; request < mostRequests; request++) {
    check();
    const data = asObject(
      await fetch({ ...base, page_size: String(pageSize), ...(cursor !== undefined && { cursor }) }),
    );
    // Asked again because the account may have changed during the wait; the rows of that reply
    // must not be used then.
    check();
    const page = readRows(data);
    if (rows.length + page.length > mostRows) throw tooMany();
    rows.push(...page);

    // `data` is defined here, since `readRows` throws without a list.
    const paging = readPaging(data!, page.length);
    if (!paging) {
      // Only a first reply may lack the paging fields. Once a cursor has been followed, their
      // absence leaves open whether rows are missing.
      if (cursor === undefined) return rows;
      throw problem('阅读记录分页中断，请重试');
    }
    const { hasMore, next } = paging;
    if (!hasMore && next !== '') throw badPaging();
    if (!hasMore) return rows;
    // With the cursors "a", "b", "a" the third reply ends the loop, which would otherwise fetch
    // the same rows again.
    if (page.length === 0 || next === '' || next.length > longestCursor || seen.has(next)) {
      throw problem('阅读记录分页未前进，请重试');
    }
    seen.add(next);
    cursor = next;
  }
  throw tooMany();
}

function readRows(data: JsonObject | undefined): readonly JsonObject[] {
  const list = data?.['list'];
  if (!Array.isArray(list)) throw problem('阅读记录响应不完整，请重试');
  return list.map((row) => {
    const object = asObject(row);
    if (!object) throw problem('阅读记录格式无效，请重试');
    return object;
  });
}

/** None when the whole list came at once. */
function readPaging(data: JsonObject, rows: number): { readonly hasMore: boolean; readonly next: string } | undefined {
  const { has_more: hasMore, next_cursor: next } = data;
  if (hasMore === undefined && next === undefined) return undefined;
  // One field without the other is refused, and so is null. The page size binds paged replies
  // only: 350 rows at once are fine without paging.
  if (typeof hasMore !== 'boolean' || typeof next !== 'string' || rows > pageSize) throw badPaging();
  return { hasMore, next };
}
