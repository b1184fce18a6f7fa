import { expect, test } from 'vitest';
import { horizontalForPage } from './reader_options.ts';
import { ReaderSettings } from './reader_settings.ts';

test('the stored form keeps every field, in the fixed order, and no brightness where the system decides', () => {
  const settings = new ReaderSettings({ fontSize: 20, themeColor: 'sepia', brightness: 0.5, volumeKeyPaging: true });
  const stored = JSON.stringify(settings.toJson());
  expect(stored).toBe(
    '{"version":2,"fontSize":20,"marginPreset":"level4","lineHeightPreset":"level4","fontFamily":"system",' +
      '"textIndent":true,"paragraphSpacing":true,"themeColor":"sepia","background":"plain","pageMode":"simulation",' +
      '"layoutMode":"auto","autoPageSpeed":1.5,"autoPageDirection":"horizontal","autoPageGuideColor":"none",' +
      '"brightness":0.5,"targetLang":"zh-Hans","ttsRate":0.85,"singleTapAction":"translate",' +
      '"doubleTapAction":"translate","tripleTapAction":"translate","volumeKeyPaging":true}',
  );
  expect(ReaderSettings.fromJson(JSON.parse(stored))).toEqual(settings);
  expect(settings.copyWith({ brightness: undefined }).toJson()).not.toHaveProperty('brightness');
});

test.each([
  [{}, {}],
  [
    { fontSize: 40, brightness: 1.7 },
    { fontSize: 28, brightness: 1 },
  ],
  [
    { autoPageSpeed: 0, ttsRate: 9 },
    { autoPageSpeed: 0.5, ttsRate: 1.5 },
  ],
  [{ fontSize: null, targetLang: 'ja', textIndent: 'no', pageMode: 'toString' }, {}],
  [{ version: 2, marginPreset: 'large' }, { marginPreset: 'level7' }],
  [{ version: 2, lineHeightPreset: 'tight' }, { lineHeightPreset: 'level2' }],
  [{ version: 2, marginPreset: 'huge', theme: 'night' }, {}],
  [
    { theme: 'sepia', marginHorizontal: 20, marginVertical: 26 },
    { themeColor: 'green', marginPreset: 'level3' },
  ],
  [
    { theme: 'dark', lineHeight: 2.175 },
    { themeColor: 'white', lineHeightPreset: 'level4' },
  ],
  [{ lineHeight: 1.425 }, { lineHeightPreset: 'level1' }],
  [{ version: 2, background: 'none', backgrounds: { white: 'moon' } }, { background: 'moon' }],
  [
    { theme: 'night', backgrounds: { night: 'paper', white: 'moon' } },
    { themeColor: 'night', background: 'paper' },
  ],
] as const)('%j reads as the defaults with %j', (stored, expected) => {
  expect(ReaderSettings.fromJson(stored)).toEqual(new ReaderSettings(expected));
});

test('a number stored as text spoils the whole record', () => {
  expect(() => ReaderSettings.fromJson({ fontSize: 'big' })).toThrow(TypeError);
});

test.each([
  [390, 844, 27],
  [1200, 840, 126],
  [1000, 720, 66],
])('side margins of a %i × %i page', (width, height, margin) => {
  expect(horizontalForPage('level4', { width, height })).toBeCloseTo(margin, 9);
});
