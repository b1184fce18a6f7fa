/*
 * Checks the numbers and texts behind the charts without drawing anything: axis steps and labels,
 * where the days of the combined chart lie, the rows of the details, and the dates under the daily
 * chart. An idle and a busy day made here serve as input, and the expected texts follow from the
 * counts those two carry.
 */
import { describe, expect, test } from 'vitest';
import { chinese, english } from '../testing/languages.ts';
import { ReadingChartScale } from './chart_scale.ts';
import type { ChartDay } from './chart_values.ts';
import { layoutDailyDates } from './daily_dates.ts';
import { dayRows, spokenDay, totalRows } from './day_details.ts';
import { ReadingPlotLayout } from './reading_plot_layout.ts';

const idle: ChartDay = {
  ...{ date: new Date(2026, 2, 7), seconds: 0, activeSeconds: 0, autonomy: undefined },
  ...{ readChars: 0, translatedChars: 0, wordLookups: 0, sentenceLookups: 0, paragraphLookups: 0 },
};
const busy: ChartDay = {
  ...{ ...idle, seconds: 3900, activeSeconds: 59, autonomy: 87.5 },
  ...{ readChars: 1000, translatedChars: 200, wordLookups: 3, sentenceLookups: 2, paragraphLookups: 1 },
};

describe('an axis', () => {
  test.each([
    [0, 0.5, 0.5],
    [37, 0.5, 10],
    [0, 1, 1],
    [7, 1, 2],
    [45, 1, 20],
    [4000, 1, 1000],
    [4001, 1, 2000],
  ])('up to %d with steps of at least %d takes steps of %d', (greatest, minimumStep, step) => {
    expect(new ReadingChartScale(greatest, { minimumStep }).step).toBe(step);
  });

  test.each([
    [0.5, '0.5', '0.5'],
    [1500, '1500', '1.5K'],
    [20_000, '2万', '20K'],
    [1.5e8, '1.5亿', '150M'],
  ])('writes %d as %s and %s', (value, ...texts) => {
    // The language flag runs false then true, so the Chinese text has to stand before the English
    // one in each row above.
    expect([false, true].map((inEnglish) => ReadingChartScale.label(inEnglish, value))).toEqual(texts);
  });
});

describe('the days of the combined chart', () => {
  // The layout takes 24 + 22 = 46 for the axes off the chart's width, so adding 46 leaves the days
  // exactly the given room.
  const layoutOf = (days: number, room: number) => new ReadingPlotLayout(Array(days).fill(idle), room + 46);
  const where = (layout: ReadingPlotLayout, shows: (index: number) => boolean) => [...layout.days.keys()].filter(shows);

  // Fourteen days need 14 * 17.5 = 245 to stand still; with one less they scroll at 36 each, 504
  // in all. Fifteen scroll in any room, but fill 900 because 15 * 36 is only 540.
  test.each([
    [14, 245, false, 245],
    [14, 244, true, 504],
    [15, 900, true, 900],
    [8, 139, true, 288],
  ])('%d in a room of %d: scrolling is %s, over %d', (days, room, scrolls, width) => {
    expect(layoutOf(days, room)).toMatchObject({ scrolls, width });
  });

  test('show every second date and two scores at most where they are crowded, else all', () => {
    const crowded = layoutOf(14, 300);
    expect(where(crowded, (index) => crowded.showsDate(index))).toEqual([1, 3, 5, 7, 9, 11, 13]);
    expect(where(crowded, (index) => crowded.showsScore(index, 4))).toEqual([4, 13]);
    // Seven days never count as crowded, 476 / 14 is exactly the roomy slot of 34, and twenty days
    // scroll with slots of 36.
    for (const roomy of [layoutOf(7, 130), layoutOf(14, 476), layoutOf(20, 300)]) {
      const labelled = where(roomy, (index) => roomy.showsDate(index) && roomy.showsScore(index, undefined));
      expect(labelled).toHaveLength(roomy.days.length);
    }
  });

  test('have a line that breaks off at a day without a value', () => {
    // Slots are 20 wide, so centres lie at 10, 30, 50, 70 and 90. Day 3 follows a gap and
    // therefore starts with M again.
    expect(layoutOf(5, 100).line([0, 1, undefined, 0, undefined])).toBe('M10 107L30 6M70 107');
  });
});

describe('the details', () => {
  test('of a day without reading claim nothing', () => {
    expect(dayRows(chinese, idle).map(([, value]) => value)).toEqual([
      ...['0秒', '0秒', '0 词（0 字符）', '0 字符', '—', '0 次（词 0 · 句 0 · 段 0）'],
      ...['阅读数据不足', '样本不足，读满 5000 字符后显示'],
    ]);
  });

  test('put each number beside its own label', () => {
    expect(Object.fromEntries(dayRows(english, busy))).toEqual({
      'Reading time': '1h 5m',
      'Focused reading time': '59s',
      'Words read': 'About 167 words (1000 characters)',
      'Characters read with lookups': '200 characters',
      'Independent reading share': '80.0%',
      Translations: '6 total (words 3 · sentences 2 · paragraphs 1)',
      'Lookups per 1,000 characters': '3.0 lookups',
      'Independent reading score': '87.5 / 100',
    });
    expect(Object.fromEntries(totalRows(english, { ...busy, readChars: 999, books: 2, rounds: 3 }))).toMatchObject({
      'Reading history': 'Books: 2 · Sessions: 3',
      'Total reading time': '1h 5m',
      'Lookups per 1,000 characters': 'Not enough reading data',
    });
    expect(spokenDay(chinese, busy)).toBe('3月7日，阅读1小时5分钟，翻译6次，自主阅读87.5，点击查看详情');
  });
});

test.each([
  [undefined, [13, 0, 11, 9, 7, 5, 3]],
  [12, [12, 0, 9, 7, 5, 3]],
])('with day %s selected the daily chart dates the days %j', (selected, dated) => {
  // Slots of 22 and labels of 24 + 8 give a stride of 2. Day 1 is refused beside day 0; selecting
  // day 12 also pushes out its neighbours 13 and 11.
  const labels = layoutDailyDates(Array(14).fill(24), 308, selected);
  expect(labels.map(({ index }) => index)).toEqual(dated);
  expect(labels.every(({ left, width }) => left >= 0 && left + width <= 308)).toBe(true);
});
