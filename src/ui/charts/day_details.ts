/*
 * Turns the counts of a day or of the totals into the label and value texts of the details, and
 * into the sentence spoken for a day in the chart. Day rows and total rows share one formatter, so
 * both round alike and withhold a figure below the same amounts read. Each adds what only it has:
 * the score of a day, or the books and rounds of the totals. Everything is computed from the
 * arguments, with no state kept.
 */
import type { LanguageContext } from '../../common/app_language.ts';
import { clamp } from '../../common/clamp.ts';
import { englishCount } from '../../common/format/english_count.ts';
import { formatNumber, formatPercent } from '../../common/format/format_number.ts';
import { formatReadingDuration } from '../../common/format/format_reading_duration.ts';
import { type ChartCounts, type ChartDay, type ChartTotals, monthAndDay, translationsOf } from './chart_values.ts';

/**
 * Words are not counted but estimated from characters: 1000 / 6 rounds to 167.
 */
const charsPerWord = 6;

/**
 * The label also serves as the React key where the rows are listed, so no two rows of one list may
 * share a label.
 */
export type DetailRow = readonly [label: string, value: string];

/** What a screen reader says of a day in the chart. */
export function spokenDay(context: LanguageContext, day: ChartDay): string {
  // An entry that stands for something other than a single day brings its own label, and its date
  // is then not spoken.
  const name = day.label ?? monthAndDay(context, day.date);
  const time = formatReadingDuration(day.seconds, { english: context.isEnglish });
  const [translations, score] = [translationsOf(day), formatNumber(day.autonomy)];
  return context.tr(
    `${name}，阅读${time}，翻译${translations}次，自主阅读${score}，点击查看详情`,
    `${name}, reading ${time}, translations ${translations}, independent reading ${score}. Tap for details.`,
  );
}

export function dayTitle(context: LanguageContext, day: ChartDay): string {
  return day.detailTitle ?? `${monthAndDay(context, day.date)} · ${context.tr('数据详情', 'Daily details')}`;
}

export function dayRows(context: LanguageContext, day: ChartDay): readonly DetailRow[] {
  const { tr } = context;
  const texts = textsOf(context, day);
  // Only a missing score leads to the hint; readChars is not compared with 5000 here. A score of 0
  // is a real one and reads "0 / 100".
  const score =
    day.autonomy === undefined
      ? tr('样本不足，读满 5000 字符后显示', 'Available after reading 5,000 characters')
      : `${formatNumber(day.autonomy)} / 100`;
  return [
    [tr('阅读时长', 'Reading time'), texts.time],
    [tr('专注阅读时长', 'Focused reading time'), texts.focusedTime],
    [tr('已读词数', 'Words read'), texts.words],
    [tr('查词辅助字符', 'Characters read with lookups'), texts.assisted],
    [tr('独立阅读占比', 'Independent reading share'), texts.share],
    [tr('翻译次数', 'Translations'), texts.translations],
    [tr('每千字符查词', 'Lookups per 1,000 characters'), texts.lookupRate],
    [tr('自主阅读指数', 'Independent reading score'), score],
  ];
}

export function totalRows(context: LanguageContext, totals: ChartTotals): readonly DetailRow[] {
  const { tr } = context;
  const { books, rounds } = totals;
  const texts = textsOf(context, totals);
  return [
    [tr('阅读记录', 'Reading history'), tr(`${books} 本书 · ${rounds} 轮`, `Books: ${books} · Sessions: ${rounds}`)],
    [tr('累计阅读时长', 'Total reading time'), texts.time],
    [tr('累计专注阅读时长', 'Total focused reading time'), texts.focusedTime],
    [tr('累计已读词数', 'Total words read'), texts.words],
    [tr('累计查词辅助字符', 'Total characters read with lookups'), texts.assisted],
    [tr('独立阅读占比', 'Independent reading share'), texts.share],
    [tr('累计翻译', 'Total translations'), texts.translations],
    [tr('每千字符查词', 'Lookups per 1,000 characters'), texts.lookupRate],
  ];
}

/**
 * Ratios need something to divide by: the share is left undefined when nothing was read, and the
 * lookup rate waits for 1000 characters, so 999 gives the "not enough" text. The share is held
 * between 0 and 1, so more translated than read characters count as 0. The rate takes word lookups
 * alone: 3 in 1000 characters give 3.0, whatever the sentence and paragraph lookups are.
 */
function textsOf({ tr, isEnglish: english }: LanguageContext, counts: ChartCounts) {
  const { readChars, translatedChars, wordLookups, sentenceLookups, paragraphLookups } = counts;
  const words = Math.round(readChars / charsPerWord);
  const translations = translationsOf(counts);
  return {
    time: formatReadingDuration(counts.seconds, { english }),
    focusedTime: formatReadingDuration(counts.activeSeconds, { english }),
    words:
      readChars < 1
        ? tr('0 词（0 字符）', '0 words (0 characters)')
        : tr(
            `约 ${words} 词（${readChars} 字符）`,
            `About ${englishCount(words, 'word')} (${englishCount(readChars, 'character')})`,
          ),
    assisted: tr(`${translatedChars} 字符`, englishCount(translatedChars, 'character')),
    share: formatPercent(readChars > 0 ? clamp(1 - translatedChars / readChars, 0, 1) : undefined),
    translations: tr(
      `${translations} 次（词 ${wordLookups} · 句 ${sentenceLookups} · 段 ${paragraphLookups}）`,
      `${translations} total (words ${wordLookups} · sentences ${sentenceLookups} · paragraphs ${paragraphLookups})`,
    ),
    lookupRate:
      readChars < 1000
        ? tr('阅读数据不足', 'Not enough reading data')
        : `${((wordLookups * 1000) / readChars).toFixed(1)} ${tr('次', 'lookups')}`,
  };
}
