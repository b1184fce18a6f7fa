import { expect, test } from 'vitest';
import { numberedPages, PagedList } from './paged_list.ts';

/** Each page is a text, each of its letters an item; "!" fails once. */
function letters(total: number, ...pages: string[]) {
  return numberedPages(async (page) => {
    await new Promise((resolve) => setTimeout(resolve));
    const text = pages[page - 1] ?? '';
    pages[page - 1] = text.replace('!', '');
    if (text.includes('!')) throw new Error('lost');
    return { items: [...text], total };
  });
}

const newList = () => new PagedList<string>((letter) => letter);

test.each([
  ['at its total', letters(4, 'ab', 'cd', 'ef'), 'abcd'],
  ['without the items that moved between two pages', letters(5, 'ab', 'bc', 'dd'), 'abcd'],
  ['with a page that brings nothing new, whatever the total', letters(99, 'ab', 'ba', 'cd'), 'ab'],
])('a list ends %s', async (_, source, expected) => {
  const list = newList();
  await list.loadFirst(source);
  while (list.hasMore) await list.loadNext();
  expect(list.items.join('')).toBe(expected);
});

test('a page of the old filter never joins the new list, and no next page is asked for beside a first', async () => {
  const list = newList();
  await list.loadFirst(letters(4, 'ab', 'cd'), 'small');
  const loads = [list.loadNext(), list.loadFirst(letters(4, 'AB', 'CD'), 'capital'), list.loadNext()];
  expect([list.items, list.loadingFirst]).toEqual([[], true]);
  await Promise.all(loads);
  expect(list.items.join('')).toBe('AB');
});

test('failures keep what is listed, and it goes on where it was', async () => {
  const list = newList();
  await list.loadFirst(letters(4, 'ab', 'cd!'));
  await list.loadNext();
  expect([list.items.join(''), list.nextFailed, list.error]).toEqual(['ab', true, undefined]);
  await list.loadFirst(letters(4, 'AB!', 'CD'));
  await list.loadNext();
  expect([list.items.join(''), list.failure]).toEqual(['abcd', undefined]);
});
