import type { LanguageContext } from '../../common/app_language.ts';

const english = {
  系统字体: 'System font',
  仿真翻页: 'Page curl',
  左右滑动: 'Horizontal swipe',
  上下滚动: 'Vertical scroll',
  覆盖翻页: 'Page overlay',
  自动: 'Auto',
  单页: 'Single page',
  双页: 'Two pages',
  左右翻页: 'Horizontal',
  上下翻页: 'Vertical',
  无: 'None',
  粉: 'Pink',
  紫: 'Purple',
  蓝: 'Blue',
  绿: 'Green',
  黄: 'Yellow',
  白色: 'White',
  米黄: 'Sepia',
  护眼绿: 'Green',
  夜间: 'Night',
  纯色: 'Plain',
  纸纹: 'Paper',
  柔纹: 'Soft',
  风景: 'Landscape',
  月色: 'Moonlight',
  简体中文: 'Simplified Chinese',
  繁体中文: 'Traditional Chinese',
  English: 'English',
  Serif: 'Serif',
  'Sans-serif': 'Sans-serif',
  'Charis SIL': 'Charis SIL',
  'Source Serif 4': 'Source Serif 4',
} as const;

/** The label of a reading preference in the interface language, found by its Chinese one. */
export function readerOptionLabel(context: LanguageContext, label: keyof typeof english): string {
  return context.tr(label, english[label]);
}
