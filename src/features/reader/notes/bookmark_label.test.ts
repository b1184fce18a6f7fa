import { expect, test } from 'vitest';
import { bookmarkPositionLabel } from './bookmark_label.ts';

test.each([
  [' One ', ' It\n was\t late ', 0.125, 'One · 13% · It was late'],
  [undefined, undefined, 1.2, '100%'],
  ['', ' ', -1, '0%'],
  ['😀'.repeat(61), undefined, 0.575, `${'😀'.repeat(60)} · 57%`],
  [undefined, '😀'.repeat(120), 0, `0% · ${'😀'.repeat(120)}`],
  [undefined, 'a'.repeat(121), 0, `0% · ${'a'.repeat(120)}…`],
])('label %#', (chapter, snippet, fraction, label) => {
  expect(bookmarkPositionLabel(chapter, snippet, fraction)).toBe(label);
});
