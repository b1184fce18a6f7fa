import { expect, test } from 'vitest';
import { parseMarkup } from '../dom/markup.ts';
import { descendants } from '../dom/node_tree.ts';
import { compileSelectors } from './selector.ts';

/** The ids of the elements that a selector list matches. */
function matching(markup: string, selectors: string, prefixes = new Map<string, string>()): string {
  const compiled = compileSelectors(selectors, prefixes);
  return [...descendants(parseMarkup(`<html>${markup}</html>`))]
    .filter((node) => node.kind === 'element' && compiled.some((selector) => selector.matches(node)))
    .map((node) => (node.kind === 'element' ? node.attributes['id'] : ''))
    .join(' ');
}

const page = `<div id="d" class="a b"><h1 id="h"/><p id="p1" lang="en-GB" epub:type="x note"/>text
  <p id="p2"><i id="i"/></p><b id="b"/><p id="p3" class="ab"/></div>`;

test.each([
  ['p', 'p1 p2 p3'],
  ['.a', 'd'],
  ['div.b > p:first-of-type', 'p1'],
  ['h1 + p, h1 ~ b', 'p1 b'],
  ['p + p', 'p2'],
  ['html .a i, p i', 'i'],
  ['p > b', ''],
  ['#d #p3', 'p3'],
  [':lang(en)', 'p1'],
  ['[lang|=en], [class^=a][id=p3]', 'p1 p3'],
  ['[epub|type~="note"], [o|type~="x"]', 'p1'],
  ['p:nth-child(2n+1)', 'p2 p3'],
  ['p:nth-last-child(-n+2), p:last-of-type', 'p3'],
  ['p:not(.ab, #p1)', 'p2'],
  ['p:hover, p::first-letter, p:unheard-of, i', 'i'],
  ['p:no(, i', 'i'],
])('%s matches %s', (selectors, ids) => {
  expect(matching(page, selectors, new Map([['o', 'epub']]))).toBe(ids);
});

test('a root is first, last and only among its siblings, as in browsers', () => {
  const root = parseMarkup('<html/>');
  const matches = (selector: string) => compileSelectors(selector, new Map())[0]!.matches(root);
  const places = [
    ':first-child',
    ':last-child',
    ':only-child',
    ':nth-child(odd)',
    ':nth-last-child(1)',
    ':only-of-type',
  ];
  expect(places.filter((selector) => !matches(selector))).toEqual([]);
  expect([':nth-child(2n)', ':nth-last-child(2)', ':not(:first-child)'].filter(matches)).toEqual([]);
});

test('a selector takes no longer than the page is deep or wide', () => {
  const nested = `${'<a>'.repeat(200)}<b/>${'</a>'.repeat(200)}`;
  expect(matching(nested, `c ${'a '.repeat(40)}b`)).toBe('');
  const siblings = '<p/>'.repeat(50_000);
  expect(matching(siblings, 'h1 ~ p, h1 + p, p:nth-last-of-type(60000)')).toBe('');
}, 10_000);
