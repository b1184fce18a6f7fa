import { expect, test } from 'vitest';
import { contrastRatio } from '../../../common/color.ts';
import { optionNames, readerThemeColors } from '../../../engine/settings/reader_options.ts';
import { readerPanelProperties } from './reader_panel_style.ts';

const textsOnBackgrounds = {
  'primary-text': ['surface', 'control-fill', 'track-inactive'],
  'secondary-text': ['surface'],
  'accent-text': ['surface', 'control-fill'],
  'on-control': ['control-fill', 'track-inactive'],
  'on-track': ['track-inactive', 'track-active'],
  'on-thumb': ['thumb'],
  'on-raised': ['raised'],
};

test.each(optionNames(readerThemeColors))('every text of a %s panel stands out from what it lies on', (theme) => {
  const properties = readerPanelProperties(theme);
  const color = (name: string) => Number.parseInt(`${properties[`--${name}`]}`.slice(1), 16);
  const faint = Object.entries(textsOnBackgrounds).flatMap(([text, backgrounds]) =>
    backgrounds.filter((on) => !(contrastRatio(color(text), color(on)) >= 4.5)).map((on) => `${text} on ${on}`),
  );
  expect(faint).toEqual([]);
});

test('contrast is measured as the guidelines do', () => {
  expect(contrastRatio(0xff000000, 0xffffffff)).toBeCloseTo(21);
  expect(contrastRatio(0xffffffff, 0xff1689fa)).toBeCloseTo(3.5, 1);
});
