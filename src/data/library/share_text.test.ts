/*
 * Checks the shared text by its lines: the first table covers the headline and the link of books
 * without a description, the second only what stands between the two.
 */
import { expect, test } from 'vitest';
import { LibraryBook } from './library_book.ts';
import { buildShareText } from './share_text.ts';

const emma = { title: 'Emma', titleZh: '爱玛', author: ' Jane Austen ', cefr: 'B2' };
/**
 * Both titles are equal, so the Chinese headline shows the name once, inside the brackets.
 */
const notes = { title: 'Notes', titleZh: 'Notes', author: '导入书籍', imported: true };

test.each([
  [emma, false, '《爱玛》Emma · Jane Austen · 难度 B2 — 在 Vuna 读原著'],
  [emma, true, 'Emma · Jane Austen · Level B2 — Read originals on Vuna'],
  [{ titleZh: '爱玛' }, false, '《爱玛》 — 在 Vuna 读原著'],
  [notes, false, '《Notes》 · 导入书籍 — 在 Vuna 读原著'],
  [notes, true, 'Notes · Unknown author — Read originals on Vuna'],
])('a share text names the book and the download page: %j, English %s', (fields, english, line) => {
  expect(buildShareText(new LibraryBook(fields), { english })).toBe(`${line}\nhttp://localhost/download`);
});

test.each([
  [' One! Two.', ['One!']],
  ['标题\n第一句。第二句。', ['第一句。']],
  ['a'.repeat(81), [`${'a'.repeat(80)}…`]],
  [' \n ', []],
])('of the description %j it takes the first sentence', (description, lines) => {
  const text = buildShareText(new LibraryBook({ ...emma, description: 'Its own.' }), { description });
  // Cuts off the headline and the link; an empty list then proves that a blank description leaves
  // no empty line.
  expect(text.split('\n').slice(1, -1)).toEqual(lines);
});
