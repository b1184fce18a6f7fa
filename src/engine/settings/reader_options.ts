import { clamp } from '../../common/clamp.ts';
import type { Color } from '../../common/color.ts';
import type { Size } from '../../common/geometry.ts';

/*
 * The choices of the reading preferences. Each is stored by its name, and its place in its list is its index.
 * The Chinese label is what the panels show; `readerOptionLabel` has the English ones.
 */

export interface ThemeColors {
  readonly label: string;
  readonly pageColor: Color;
  readonly textColor: Color;
  readonly accentColor: Color;
  /** Under pictures: their lines are mostly black, and their ground is often left out. */
  readonly pictureGround?: Color;
}

export const readerThemeColors = {
  white: { label: '白色', pageColor: 0xfffafbfe, textColor: 0xff1b1b1b, accentColor: 0xff1689fa },
  sepia: { label: '米黄', pageColor: 0xfffff9e8, textColor: 0xff1b1b1b, accentColor: 0xff8b5a2b },
  green: { label: '护眼绿', pageColor: 0xffcbf4d6, textColor: 0xff1b1b1b, accentColor: 0xff3f6e4e },
  night: {
    label: '夜间',
    pageColor: 0xff0b0b0b,
    textColor: 0xffa2a2a6,
    accentColor: 0xff83bdff,
    pictureGround: 0xffd6d6da,
  },
} as const satisfies Record<string, ThemeColors>;
export type ReaderThemeColor = keyof typeof readerThemeColors;

export const marginPresets = {
  level1: { label: '极小' },
  level2: { label: '小' },
  level3: { label: '较小' },
  level4: { label: '中' },
  level5: { label: '较大' },
  level6: { label: '大' },
  level7: { label: '极大' },
} as const;
export type MarginPreset = keyof typeof marginPresets;

/** The multiplier is the line height as a multiple of the font size. */
export const lineHeightPresets = {
  level1: { label: '极紧', multiplier: 1.3 },
  level2: { label: '紧', multiplier: 1.55 },
  level3: { label: '较紧', multiplier: 1.8 },
  level4: { label: '标准', multiplier: 2.05 },
  level5: { label: '较松', multiplier: 2.3 },
  level6: { label: '松', multiplier: 2.55 },
  level7: { label: '极松', multiplier: 2.8 },
} as const;
export type LineHeightPreset = keyof typeof lineHeightPresets;

export const readerFontFamilies = {
  system: { label: '系统字体' },
  serif: { label: 'Serif' },
  sans: { label: 'Sans-serif' },
  charis: { label: 'Charis SIL' },
  sourceSerif: { label: 'Source Serif 4' },
} as const;
export type ReaderFontFamily = keyof typeof readerFontFamilies;

export const readerBackgrounds = {
  plain: { label: '纯色' },
  paper: { label: '纸纹' },
  soft: { label: '柔纹' },
  landscape: { label: '风景' },
  moon: { label: '月色' },
} as const;
export type ReaderBackground = keyof typeof readerBackgrounds;

export const pageModes = {
  simulation: { label: '仿真翻页' },
  slide: { label: '左右滑动' },
  scroll: { label: '上下滚动' },
  cover: { label: '覆盖翻页' },
} as const;
export type PageMode = keyof typeof pageModes;

export const readerLayoutModes = {
  auto: { label: '自动' },
  single: { label: '单页' },
  spread: { label: '双页' },
} as const;
export type ReaderLayoutMode = keyof typeof readerLayoutModes;

export const autoPageDirections = {
  horizontal: { label: '左右翻页' },
  vertical: { label: '上下翻页' },
} as const;
export type AutoPageDirection = keyof typeof autoPageDirections;

export const autoPageGuideColors = {
  none: { label: '无', color: undefined },
  pink: { label: '粉', color: 0xfff48fb1 },
  purple: { label: '紫', color: 0xffce93d8 },
  blue: { label: '蓝', color: 0xff90caf9 },
  green: { label: '绿', color: 0xffa5d6a7 },
  yellow: { label: '黄', color: 0xfffff59d },
} as const satisfies Record<string, { label: string; color: Color | undefined }>;
export type AutoPageGuideColor = keyof typeof autoPageGuideColors;

export const readerTapActions = { translate: {}, speak: {}, none: {} } as const;
export type ReaderTapAction = keyof typeof readerTapActions;

/** The text selection's menu, in its order. Not stored. */
export type ReaderSelectionAction = 'copy' | 'excerpt' | 'note' | 'translate' | 'readAloud';

/** The languages that translations can be asked for, in the order of the panel. */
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
