import { clamp } from '../../common/clamp.ts';
import type { Color } from '../../common/color.ts';
import type { Size } from '../../common/geometry.ts';

/*
 * The choices of the reading preferences. Each is stored by its name, and its place in its list is its index. Those that
 * the panels name have their label in both languages.
 */

type Label = readonly [chinese: string, english: string];

export interface ThemeColors {
  readonly label: Label;
  readonly pageColor: Color;
  readonly textColor: Color;
  readonly accentColor: Color;
  /** Under pictures: their lines are mostly black, and their ground is often left out. */
  readonly pictureGround?: Color;
}

export const readerThemeColors = {
  white: { label: ['白色', 'White'], pageColor: 0xfffafbfe, textColor: 0xff1b1b1b, accentColor: 0xff1689fa },
  sepia: { label: ['米黄', 'Sepia'], pageColor: 0xfffff9e8, textColor: 0xff1b1b1b, accentColor: 0xff8b5a2b },
  green: { label: ['护眼绿', 'Green'], pageColor: 0xffcbf4d6, textColor: 0xff1b1b1b, accentColor: 0xff3f6e4e },
  night: {
    label: ['夜间', 'Night'],
    pageColor: 0xff0b0b0b,
    textColor: 0xffa2a2a6,
    accentColor: 0xff83bdff,
    pictureGround: 0xffd6d6da,
  },
} satisfies Record<string, ThemeColors>;
export type ReaderThemeColor = keyof typeof readerThemeColors;

export const marginPresets = {
  level1: {},
  level2: {},
  level3: {},
  level4: {},
  level5: {},
  level6: {},
  level7: {},
} as const;
export type MarginPreset = keyof typeof marginPresets;

/** The multiplier is the line height as a multiple of the font size. */
export const lineHeightPresets = {
  level1: { multiplier: 1.3 },
  level2: { multiplier: 1.55 },
  level3: { multiplier: 1.8 },
  level4: { multiplier: 2.05 },
  level5: { multiplier: 2.3 },
  level6: { multiplier: 2.55 },
  level7: { multiplier: 2.8 },
} as const;
export type LineHeightPreset = keyof typeof lineHeightPresets;

export const readerFontFamilies = {
  system: ['系统字体', 'System font'],
  serif: ['Serif', 'Serif'],
  sans: ['Sans-serif', 'Sans-serif'],
  charis: ['Charis SIL', 'Charis SIL'],
  sourceSerif: ['Source Serif 4', 'Source Serif 4'],
} satisfies Record<string, Label>;
export type ReaderFontFamily = keyof typeof readerFontFamilies;

export const readerBackgrounds = {
  plain: ['纯色', 'Plain'],
  paper: ['纸纹', 'Paper'],
  soft: ['柔纹', 'Soft'],
  landscape: ['风景', 'Landscape'],
  moon: ['月色', 'Moonlight'],
} satisfies Record<string, Label>;
export type ReaderBackground = keyof typeof readerBackgrounds;

export const pageModes = {
  simulation: ['仿真翻页', 'Page curl'],
  slide: ['左右滑动', 'Horizontal swipe'],
  scroll: ['上下滚动', 'Vertical scroll'],
  cover: ['覆盖翻页', 'Page overlay'],
} satisfies Record<string, Label>;
export type PageMode = keyof typeof pageModes;

export const readerLayoutModes = {
  auto: ['自动', 'Auto'],
  single: ['单页', 'Single page'],
  spread: ['双页', 'Two pages'],
} satisfies Record<string, Label>;
export type ReaderLayoutMode = keyof typeof readerLayoutModes;

export const autoPageDirections = {
  horizontal: ['左右翻页', 'Horizontal'],
  vertical: ['上下翻页', 'Vertical'],
} satisfies Record<string, Label>;
export type AutoPageDirection = keyof typeof autoPageDirections;

export const autoPageGuideColors = {
  none: { label: ['无', 'None'], color: undefined },
  pink: { label: ['粉', 'Pink'], color: 0xfff48fb1 },
  purple: { label: ['紫', 'Purple'], color: 0xffce93d8 },
  blue: { label: ['蓝', 'Blue'], color: 0xff90caf9 },
  green: { label: ['绿', 'Green'], color: 0xffa5d6a7 },
  yellow: { label: ['黄', 'Yellow'], color: 0xfffff59d },
} satisfies Record<string, { label: Label; color: Color | undefined }>;
export type AutoPageGuideColor = keyof typeof autoPageGuideColors;

export const readerTapActions = { translate: {}, speak: {}, none: {} } as const;
export type ReaderTapAction = keyof typeof readerTapActions;

/** The text selection's menu, in its order. Not stored. */
export type ReaderSelectionAction = 'copy' | 'excerpt' | 'note' | 'translate' | 'readAloud';

/** The languages that translations can be asked for, each by its own name, in the order of the panel. */
export const targetLanguageLabels = {
  'zh-Hans': '简体中文',
  'zh-Hant': '繁体中文',
  en: 'English',
} as const;
export type TargetLanguage = keyof typeof targetLanguageLabels;

export function optionNames<T extends string>(options: Readonly<Record<T, unknown>>): readonly T[] {
  return Object.keys(options) as T[];
}

/** A choice's place in its list. */
function optionIndex<T extends string>(options: Readonly<Record<T, unknown>>, name: T): number {
  return optionNames(options).indexOf(name);
}

export function marginHorizontal(preset: MarginPreset): number {
  return 7 * optionIndex(marginPresets, preset) + 6;
}

export function marginVertical(preset: MarginPreset): number {
  return (22 / 3) * optionIndex(marginPresets, preset) + 12;
}

/** Small pages have fixed side margins, large ones margins in proportion to their width. */
export function horizontalForPage(preset: MarginPreset, page: Size): number {
  const share = clamp((Math.min(page.width, page.height) - 600) / 240, 0, 1);
  const fixed = marginHorizontal(preset);
  const proportional = page.width * (0.03 + 0.025 * optionIndex(marginPresets, preset));
  return fixed + (proportional - fixed) * share;
}
