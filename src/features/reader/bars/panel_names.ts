import type { ReaderPanel } from './reader_bars.ts';

/** What a panel and the key that opens it are called, in both languages. */
export const panelNames: Readonly<Record<ReaderPanel, readonly [string, string]>> = {
  toc: ['目录', 'Contents'],
  notes: ['笔记', 'Notes'],
  progress: ['进度', 'Progress'],
  brightness: ['亮度', 'Brightness'],
  font: ['字体', 'Font'],
  translation: ['翻译与朗读', 'Translation & audio'],
};
