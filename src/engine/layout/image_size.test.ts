import { expect, test } from 'vitest';
import { readImageSize } from './image_size.ts';
import { isSvg, readSvgSize } from './svg_size.ts';

const jpeg =
  '/9j/4AAQSkZJRgABAQAAAQABAAD/2wBDAFA3PEY8MlBGQUZaVVBfeMiCeG5uePWvuZHI//////////////////////////////////////////' +
  '//////////wAARCAACAAMDASIAAhEBAxEB';
/** Taken by a camera held upright: the pixels lie on their side. */
const sideways = 'ffe1001e4578696600004d4d002a000000080001011200030000000100060000';

const bytes = (base64: string) => new Uint8Array(Buffer.from(base64, 'base64'));
const text = (content: string) => new TextEncoder().encode(content);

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

test.each<[string, [number, number] | undefined]>([
  ['<svg width="10cm" height="5cm" viewBox="0 0 1 1"/>', [10, 5]],
  ['<svg viewBox="0 0 300 150"/>', [300, 150]],
  ['<s:svg xmlns:s="x" width="600" viewBox="0,0,300,150"/>', [600, 300]],
  ['<!DOCTYPE svg [<!ENTITY a "b">]><svg id="&a;" height="99.5" viewBox=" 0 0 1 1 "></svg>', [100, 100]],
  ['<svg viewBox="0 0 300"/>', undefined],
  ['<svg width="10" height="5">', undefined],
  ['<html/>', undefined],
])('the size of the drawing %s', async (file, size) => {
  expect(await readSvgSize(text(file))).toEqual(size && { width: size[0], height: size[1] });
});

test('a drawing is known by its name or its start', async () => {
  const marked = text('\ufeff\n<?xml version="1.0"?><svg width="4" height="3"/>');
  expect(isSvg('cover.png', marked)).toBe(true);
  expect(isSvg('COVER.SVG', text('?'))).toBe(true);
  expect(isSvg('cover.png', text('text <svg/>'))).toBe(false);
  expect(await readSvgSize(text('\ufeff<svg width="4" height="3"/>'))).toEqual({ width: 4, height: 3 });
});
