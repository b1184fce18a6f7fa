import { expect, test } from 'vitest';
import { Cfi } from './cfi.ts';

test('reads sections, ids, offsets and ranges, with escapes and what it has no use for', () => {
  const cfi = Cfi.tryParse('epubcfi(/6/4[chap^]01]!/4[a^,b;s=b]/10,/2/1:1[xx^],y],/3:4~2.5@1:2)')!;
  expect([cfi.spineIndex, cfi.spineIdref]).toEqual([1, 'chap]01']);
  expect(cfi.start).toEqual([{ index: 4, id: 'a,b' }, { index: 10 }, { index: 2 }, { index: 1, offset: 1 }]);
  expect(cfi.end).toEqual([{ index: 4, id: 'a,b' }, { index: 10 }, { index: 3, offset: 4 }]);
  expect(Cfi.stepsToString(cfi.end!)).toBe('/4[a^,b]/10/3:4');

  expect(Cfi.tryParse('/6/4!/4/1,:2,:5')).toMatchObject({ start: [{}, { offset: 2 }], end: [{}, { offset: 5 }] });
  expect(Cfi.tryParse('/6/4!/4/2!/6/1:3')?.start).toEqual([{ index: 4 }, { index: 2 }]);
  expect(Cfi.tryParse('/6,/4!/4/1:2,/8!/4/1:5')).toMatchObject({ start: [{}, { offset: 2 }], end: undefined });
  expect(Cfi.tryParse('!/4/2')?.spineIndex).toBe(-1);
});

test.each([
  '',
  'epubcfi()',
  'chapter 1',
  '/6/4!/4/2:',
  '/6/4!:3',
  '/6/4!/4/1:3/2',
  '/6/4!/4,/2',
  '/6/4!/4,/1,/2,/3',
  '/6/99999999999999999999',
  '/6/4!/4[a',
])('refuses "%s"', (text) => expect(Cfi.tryParse(text)).toBeUndefined());

test('sorts in document order', () => {
  const sorted = [
    '/6/4',
    '/6/4!/4/2',
    '/6/4!/4/2/1:3',
    '/6/4!/4/2/1:12',
    '/6/4!/4/2,/1:12,/1:20',
    '/6/4!/4/2,/1:12,/3:1',
    '/6/4!/4/2/2/1:0',
    '/6/4!/4/10/1:0',
    '/6/10!/4/2/1:0',
  ].map((text) => Cfi.tryParse(text)!);
  for (let i = 0; i < sorted.length; i++) {
    for (let j = 0; j < sorted.length; j++) {
      expect(Math.sign(Cfi.compare(sorted[i]!, sorted[j]!))).toBe(Math.sign(i - j));
    }
  }
  expect(Cfi.compare(Cfi.tryParse('/6/4[x]!/4[y]/1')!, Cfi.tryParse('/6/4!/4/1:0')!)).toBe(0);
});
