import { expect, test } from 'vitest';
import { dictErrorText } from './dict_error_text.ts';

test.each([
  ['校验失败，已保留原词包', false, '校验失败', 'Verification failed.'],
  ['校验失败，已保留原词包', true, '校验失败，已保留原词包', 'Verification failed. Previous pack kept.'],
  [
    '词包清单里没有该语言',
    true,
    '词包清单里没有该语言，已保留原词包',
    'This language pack is unavailable. Previous pack kept.',
  ],
  ['别的错误', false, '别的错误', '别的错误'],
])('"%s" with an earlier pack: %s', (error, packKept, ...texts) => {
  expect([false, true].map((isEnglish) => dictErrorText({ isEnglish }, error, { packKept }))).toEqual(texts);
});
