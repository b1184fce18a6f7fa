import { expect, test } from 'vitest';
import { isWholeFont } from './font_file.ts';
import { testFont } from './testing/test_font.ts';

const content = Uint8Array.of(1, 2, 3, 4);
const font = testFont(content);

test.each([
  ['a font with its outlines in either form', [font, testFont(content, 'OTTO'), testFont(content, 'true')], true],
  ['one within other bytes', [Uint8Array.of(1, 2, 3, ...font, 4).subarray(3, -1)], true],
  [
    'one cut short in its table, its list of tables or its head',
    [31, 27, 11, 0].map((end) => font.slice(0, end)),
    false,
  ],
  ['zeros, with or without a signature', [new Uint8Array(32), testFont(content).fill(0, 4)], false],
  ['a packed one', [testFont(content, 'wOFF'), testFont(content, 'wOF2')], false],
])('%s', (_, files, expected) => {
  expect(files.map(isWholeFont)).toEqual(files.map(() => expected));
});
