import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { BookDocument } from '../../../engine/book/book_document.ts';
import { ResourceResolver } from '../../../engine/book/resource_resolver.ts';

const sources = 'assets/user_guide';

test('the guide is built from its present sources, and all its links lead somewhere', () => {
  const book = BookDocument.open(new Uint8Array(readFileSync('assets/books/user-guide.epub')));
  const textOf = (path: string) => new TextDecoder().decode(book.bytesOf(path));
  for (const lang of ['zh', 'en']) {
    for (const file of readdirSync(`${sources}/${lang}`)) {
      expect(textOf(`OEBPS/${lang}${file}`)).toContain(readFileSync(`${sources}/${lang}/${file}`, 'utf8').trim());
    }
  }
  for (const { href } of book.info.spine) {
    for (const [, link] of textOf(href).matchAll(/(?:href|src)="([^"#]+)/g)) {
      expect(book.bytesOf(ResourceResolver.resolve(href, link!)), link).toBeDefined();
    }
  }
});

test('readers find what they marked in an earlier guide: a place counts the elements before it', () => {
  const elementsIn = (lang: string) =>
    readdirSync(`${sources}/${lang}`)
      .sort()
      .map((file) => readFileSync(`${sources}/${lang}/${file}`, 'utf8').match(/<\w/g)!.length);
  // New words belong into an element that is there, or at the end of a chapter.
  expect(elementsIn('zh')).toEqual([5, 16, 14, 18, 6, 9, 15]);
  expect(elementsIn('en')).toEqual([5, 16, 14, 17, 6, 9, 21]);
});
