import { expect, test } from 'vitest';
import { isSvg, readSvgSize } from './svg_size.ts';

const text = (content: string) => new TextEncoder().encode(content);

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
