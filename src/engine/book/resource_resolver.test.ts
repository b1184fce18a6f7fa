import { expect, test } from 'vitest';
import { ResourceResolver } from './resource_resolver.ts';

test.each([
  ['b.html', 'OPS/text/b.html'],
  ['../img/a%20b.png#x', 'OPS/img/a b.png'],
  ['/img/./a.png', 'img/a.png'],
  ['../../../../etc/passwd', 'etc/passwd'],
  ['%2e%2e/%2e%2e/%2e%2e/a', 'a'],
  ['..\\img\\a.png', 'OPS/img/a.png'],
  ['100%.html', 'OPS/text/100%.html'],
  ['#note', ''],
  ['', ''],
  ['https://example.org/../a#b', 'https://example.org/../a#b'],
  ['mailto:a@b', 'mailto:a@b'],
])('"%s" leads to "%s"', (href, path) => {
  expect(ResourceResolver.resolve('OPS/text/a.html', href)).toBe(path);
});
