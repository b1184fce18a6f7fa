import { expect, test } from 'vitest';
import lock from '../../../../package-lock.json' with { type: 'json' };
import { credits } from './credits.ts';
import { licenseTexts } from './license_texts.ts';

/** These stand under React's licence; the last holds types alone, and nothing of it is shipped. */
const withoutOwnRow = ['react-dom', 'scheduler', '@webgpu/types'];

test('every package that the app ships is credited, and every credit that promises a text has one', () => {
  const shipped = Object.entries(lock.packages)
    .filter(([path, entry]) => path !== '' && !('dev' in entry) && !('devOptional' in entry))
    .map(([path]) => path.replace(/.*node_modules\//, ''));
  const promised = credits.flatMap(({ text }) => text ?? []);
  expect(shipped.filter((name) => !promised.includes(name) && !withoutOwnRow.includes(name))).toEqual([]);
  expect(promised.filter((name) => !/copyright/i.test(licenseTexts[name] ?? ''))).toEqual([]);
});
