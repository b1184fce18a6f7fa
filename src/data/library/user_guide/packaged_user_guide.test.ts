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
