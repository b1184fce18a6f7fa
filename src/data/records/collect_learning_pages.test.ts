/*
 * Feeds the collector prepared replies and checks how many rows or which message comes out, and
 * after how many requests. The table has complete lists, lists without end and replies whose
 * paging contradicts itself.
 */
import { expect, test } from 'vitest';
import { collectLearningPages } from './collect_learning_pages.ts';

const rows = (count: number) => Array.from({ length: count }, () => ({}));
/**
 * `more` follows from the cursor unless it is given: page(50) is a last page, while page(1, 'a',
 * false) contradicts itself.
 */
const page = (count: number, next = '', more = next !== '') => ({
  list: rows(count),
  has_more: more,
  next_cursor: next,
});

/** Answers with the pages in turn, then always with the last; "#" in a cursor stands for the number of the request. */
async function collect(...pages: unknown[]) {
  let requests = 0;
  const queries: unknown[] = [];
  const fetch = async (query: unknown) => {
    queries.push(query);
    const text = JSON.stringify(pages[Math.min(requests, pages.length - 1)]);
    // The count rises even when the text has no "#". With one, the cursors are "1", "2", "3" and
    // so on, so none is seen twice and only the limits can end the list.
    return JSON.parse(text.replaceAll('#', String(++requests))) as unknown;
  };
  const result = await collectLearningPages(() => {}, fetch, { book_id: '7' }).then(
    ({ length }) => length,
    (error: Error) => error.message,
  );
  return { result, requests, last: queries.at(-1) };
}

// The two endless lists meet different limits: 100 pages of 100 rows make exactly 10000, which is
// still allowed, so the requests run out; with 200 rows a page, the 51st goes beyond 10000.
test.each<[string, number | string, number, ...unknown[]]>([
  ['an unpaged list of any length', 350, 1, { list: rows(350) }],
  ['an empty page', 0, 1, page(0)],
  ['three pages', 450, 3, page(200, 'a'), page(200, 'b'), page(50)],
  ['no end, in small pages', '阅读记录过多，请按书籍筛选后重试', 100, page(100, '#')],
  ['no end, in full pages', '阅读记录过多，请按书籍筛选后重试', 51, page(200, '#')],
  ['no list', '阅读记录响应不完整，请重试', 1, { rows: [] }],
  ['a row that is none', '阅读记录格式无效，请重试', 1, { list: [7] }],
  ['half of the paging', '阅读记录分页信息无效，请重试', 1, { list: [], has_more: false }],
  ['too large a page', '阅读记录分页信息无效，请重试', 1, page(201, 'a')],
  ['a cursor after the end', '阅读记录分页信息无效，请重试', 1, page(1, 'a', false)],
  ['a break in the paging', '阅读记录分页中断，请重试', 2, page(1, 'a'), { list: [] }],
  ['more, but nothing on the page', '阅读记录分页未前进，请重试', 1, page(0, 'a')],
  ['more, but no cursor', '阅读记录分页未前进，请重试', 1, page(1, '', true)],
  ['a cursor seen before', '阅读记录分页未前进，请重试', 3, page(1, 'a'), page(1, 'b'), page(1, 'a')],
  ['an endless cursor', '阅读记录分页未前进，请重试', 1, page(1, 'x'.repeat(2049))],
])('%s: %s', async (_, result, requests, ...pages) => {
  expect(await collect(...pages)).toMatchObject({ result, requests });
});

test('each request asks for the next page of the same list', async () => {
  expect((await collect(page(200, 'a'), page(1))).last).toEqual({ book_id: '7', page_size: '200', cursor: 'a' });
});
