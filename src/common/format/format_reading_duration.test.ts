import { expect, test } from 'vitest';
import { formatReadingDuration, formatReadingDurationCompact } from './format_reading_duration.ts';

test.each([
  [0, '0s', '0秒', '0s'],
  [59, '59s', '59秒', '59s'],
  [3599, '59m', '59分钟', '59m'],
  [3600, '1h 0m', '1小时0分钟', '1h'],
  [5400, '1h 30m', '1小时30分钟', '1.5h'],
  [359_856, '99h 57m', '99小时57分钟', '100h'],
  [361_800, '100h 30m', '100小时30分钟', '101h'],
])('%i seconds', (seconds, english, chinese, compact) => {
  expect(formatReadingDuration(seconds, { english: true })).toBe(english);
  expect(formatReadingDuration(seconds)).toBe(chinese);
  expect(formatReadingDurationCompact(seconds, true)).toBe(compact);
});
