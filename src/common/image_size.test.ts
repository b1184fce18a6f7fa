import { expect, test } from 'vitest';
import { readImageSize } from './image_size.ts';

const jpeg =
  '/9j/4AAQSkZJRgABAQAAAQABAAD/2wBDAFA3PEY8MlBGQUZaVVBfeMiCeG5uePWvuZHI//////////////////////////////////////////' +
  '//////////wAARCAACAAMDASIAAhEBAxEB';
/** Taken by a camera held upright: the pixels lie on their side. */
const sideways = 'ffe1001e4578696600004d4d002a000000080001011200030000000100060000';

const bytes = (base64: string) => new Uint8Array(Buffer.from(base64, 'base64'));

test.each([
  ['png', 'iVBORw0KGgoAAAANSUhEUgAAAAMAAAACCAYAAACddGYaAAAA'],
  ['gif', 'R0lGODlhAwACAIAAAP8AAP///yH5BAAAAAAALAAAAAAD'],
  ['bitmap', 'Qk1OAAAAAAAAADYAAAAoAAAAAwAAAP7///8BABgA'],
  ['jpeg', jpeg],
  ['webp, lossy', 'UklGRjQAAABXRUJQVlA4ICgAAACQAQCdASoDAAIAB0CWJaACdLoAA5gA/uUK'],
  ['webp, lossless', 'UklGRhwAAABXRUJQVlA4TA8AAAAvAkAAAAcQ/Y/+ByKi/wEA'],
  ['webp, extended', 'UklGRiYCAABXRUJQVlA4WAoAAAAwAAAAAgAAAQAASUNDUMgB'],
])('the size of a %s', (_, file) => {
  expect(readImageSize(bytes(file))).toEqual({ width: 3, height: 2 });
  expect(readImageSize(bytes(file).subarray(0, 9))).toBeUndefined();
});

test('a photo taken upright is higher than wide', () => {
  const file = Buffer.from(jpeg, 'base64');
  const turned = Buffer.concat([file.subarray(0, 2), Buffer.from(sideways, 'hex'), file.subarray(2)]);
  expect(readImageSize(turned)).toEqual({ width: 2, height: 3 });
});
