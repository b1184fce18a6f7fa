import { expect, test } from 'vitest';
import { nationalDigits, parsePhoneNumber } from './phone_number.ts';

test.each([
  ['138-0013-8000', '+8613800138000', '13800138000'],
  ['\u202a+86 138\u00a00013\u20118000\u202c', '+8613800138000', '13800138000'],
  ['8613800138000', undefined, '86138001380'],
  ['12800138000', undefined, '12800138000'],
  ['138 00a', undefined, '13800'],
])('%j is the number %s, and %s in a field', (text, number, digits) => {
  expect([parsePhoneNumber(text), nationalDigits(text)]).toEqual([number, digits]);
});
