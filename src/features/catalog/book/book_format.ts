/*
 * Turns a book's raw fields into the short texts of its page, in Chinese or English. Missing
 * values become an empty string or a dash, so callers needn't check first.
 */
import { bookLanguageName } from '../../../common/book_language.ts';
import { formatDate } from '../../../common/format/format_date.ts';
import { formatBytes } from '../../../common/format/format_number.ts';
import type { BookSummary } from '../../../data/catalog/book_summary.ts';
import { discoverLevelByValue } from '../../../data/catalog/discover_level.ts';

const shortLanguageNames = new Map([
  ['de', '德语'],
  ['fr', '法语'],
  ['es', '西语'],
  ['en', '英语'],
]);

export function formatLanguage(code: string, english: boolean): string {
  return english ? bookLanguageName(code, { english }) : (shortLanguageNames.get(code) ?? '未知语言');
}

export function formatLevelLine({ cefr, level, levelLabel }: BookSummary, english: boolean): string {
  // A blank label counts as none, hence `||`, and the level's own name steps in.
  const label = english ? '' : levelLabel.trim() || discoverLevelByValue(level)?.label;
  return [cefr.trim(), label].filter(Boolean).join(' · ');
}

export function formatReadingHours(minutes: number, english: boolean): string {
  if (minutes < 1) return '';
  if (minutes < 60) return english ? `About ${minutes} min` : `约 ${minutes} 分钟`;
  // Tenths of an hour below 600 minutes, whole hours from there: 87 / 6 = 14.5 rounds to 15,
  // giving 1.5, while 630 / 60 = 10.5 gives 11.
  const hours = minutes >= 600 ? Math.round(minutes / 60) : Math.round(minutes / 6) / 10;
  return english ? `About ${hours} h` : `约 ${hours} 小时`;
}

export function formatAddedAt(time: Date | undefined): string {
  return formatDate(time) || '—';
}

export function formatFileSize(bytes: number): string {
  return bytes < 1 ? '—' : formatBytes(bytes);
}
