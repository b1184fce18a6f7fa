import { expect, test } from 'vitest';
import { parseIsoTime } from './iso_time.ts';

test.each([
  ['2026-03-07T08:05:30.57Z', new Date(Date.UTC(2026, 2, 7, 8, 5, 30, 570))],
  ['2026-03-07 08:05:30.123456+08:00', new Date(Date.UTC(2026, 2, 7, 0, 5, 30, 123))],
  ['2026-03-07T08:05-0330', new Date(Date.UTC(2026, 2, 7, 11, 35))],
  ['2026-03-07T08:05:30', new Date(2026, 2, 7, 8, 5, 30)],
  ['2026-03-07', new Date(2026, 2, 7)],
  ['2024-02-29', new Date(2024, 1, 29)],
  ['2026-02-29', undefined],
  ['2026-03-07T08:05:30.057Z', new Date(Date.UTC(2026, 2, 7, 8, 5, 30, 57))],
  ['2026-02-29T08:05:30.057Z', undefined],
  ['2026-03-07T24:00:00.000Z', undefined],
  ['2026-03-07T24:10', undefined],
  ['7 March 2026', undefined],
  ['2026', undefined],
  ['', undefined],
])('%s', (text, expected) => {
  expect(parseIsoTime(text)).toEqual(expected);
});
