/*
 * Checks how reading is counted, from text ranges up to rounds. Ranges are written as short
 * strings, parsed for the functions under test and printed again for comparison. The later tests
 * build rounds from such ranges, then follow their counts through JSON, through rows of the
 * service and into the comparison of two rounds. They share one round without counts of its own,
 * so the numbers come from the ranges alone.
 */
import { expect, test } from 'vitest';
import type { ReadingTextRange } from '../../engine/reader/context/reading_text_range.ts';
import { compareReadingRounds } from './reading_comparison.ts';
import { ReadingMetricDay } from './reading_metric_day.ts';
import { intersectReadingRanges, unionReadingRanges } from './reading_ranges.ts';
import { ReadingRound } from './reading_round.ts';
import { ReadingRoundWithText } from './reading_round_with_text.ts';

/** "a 0-5, b 3-9" */
function ranges(text: string): ReadingTextRange[] {
  return text.split(', ').map((part) => {
    // The minus sign is optional before both numbers and the block may be empty, so that invalid
    // ranges can be written too: "b -1-4" starts at -1.
    const [, block, start, end] = /^(.*?) (-?\d+)-(-?\d+)$/.exec(part)!;
    return { block: block!, start: Number(start), end: Number(end) };
  });
}

const print = (list: readonly ReadingTextRange[]) =>
  list.map(({ block, start, end }) => `${block} ${start}-${end}`).join(', ');

// Ranges that touch are joined, as an end is exclusive. Empty ranges, negative starts and nameless
// blocks are dropped. In the last case "7" stays behind "x", which came first; as a key of a plain
// object it would move to the front.
test.each([
  ['b 0-5, b 5-9', 'b 0-9'],
  ['b 4-9, b 0-5', 'b 0-9'],
  ['b 0-9, b 2-3, b 12-14', 'b 0-9, b 12-14'],
  ['b 3-3, b -1-4,  0-2', ''],
  ['x 5-6, 7 0-2, x 0-2', 'x 0-2, x 5-6, 7 0-2'],
])('the union of %s is %s', (text, union) => {
  expect(print(unionReadingRanges(ranges(text)))).toBe(union);
});

test('what two lists have in common is only where the same paragraph overlaps', () => {
  // The second list overlaps itself at 19-20, and its ranges are met one by one: 0-10 with 5-20
  // gives 5-10, and 30-40 with 19-33 gives 30-33.
  const common = intersectReadingRanges(ranges('b 0-10, c 0-4, b 30-40'), ranges('b 5-20, d 0-4, b 19-33'));
  expect(print(common)).toBe('b 5-10, b 30-33');
});

const counted = new ReadingRound({
  id: 'r1',
  bookKey: 'imp_1',
  deviceId: 'd1',
  startedAt: new Date('2026-03-07T08:05:09.120Z'),
  updatedAt: new Date('2026-03-08T08:05:09.120Z'),
  finishedAt: new Date('2026-03-09T00:00:00Z'),
  keepsDays: true,
});

const reading = (read: string, translated: string) =>
  new ReadingRoundWithText(counted, { readRanges: ranges(read), translationRanges: ranges(translated) });
/**
 * Reads 100 + 50 = 150 characters. Of the translated text only a 90-100 was also read, so 10
 * count; z adds nothing.
 */
const round = reading('a 0-100, b 0-50', 'a 90-120, z 0-9');

test('a round comes back as it was stored; one that was stored with its text is counted by that', () => {
  expect([round.readChars, round.translatedChars, round.independentRatio]).toEqual([150, 10, 1 - 10 / 150]);
  const plain = counted.copyWith({ readChars: 150, translatedChars: 10 });
  // The second form lacks an end, and JSON leaves out undefined values, so reading must restore
  // them as undefined.
  for (const each of [plain, plain.copyWith({ finishedAt: undefined, serverBookId: '7', keepsDays: false })]) {
    const stored = JSON.parse(JSON.stringify(each.toJson())) as Record<string, unknown>;
    expect(ReadingRound.fromJson(stored)).toEqual(each);
    expect(ReadingMetricDay.fromJson(ReadingMetricDay.ofRound(each, '2026-03-07').toJson()).readChars).toBe(150);
  }
  // The stored count of 9999 is ignored, because the constructor counts the ranges anew.
  const older = { ...round.toJson(), read_chars: 9999, read_ranges: round.readRanges };
  expect(ReadingRoundWithText.fromJson(older).readChars).toBe(150);
  expect(new ReadingRound({}).independentRatio).toBeUndefined();
});

test('a row of the service is read with the service’s counts; without a time it is no round', () => {
  // The book id is beyond the integers that a number holds exactly, so it has to stay text. A
  // fractional count is cut to 7, and a count given as text becomes 0.
  const row = {
    round_id: 'r2',
    book_id: 90071992547409931n.toString(),
    device_id: 'd2',
    read_chars: 7.9,
    word_lookups: '7',
  };
  const times = { started_at: '2026-03-07T08:05:09Z', updated_at: '2026-03-07T08:05:09Z' };
  const read = ReadingRound.fromJson({ ...row, ...times }, { cloud: true });
  expect([read.id, read.bookKey, read.serverBookId, read.readChars, read.wordLookups]).toEqual([
    ...['r2', '90071992547409931', '90071992547409931'],
    ...[7, 0],
  ]);
  expect(() => ReadingRound.fromJson({ ...row, ...times, updated_at: '7 March' }, { cloud: true })).toThrow(
    '阅读记录时间无效',
  );
});

test('two rounds are compared by the text that both read, if there is enough of it', () => {
  const older = reading('a 0-400', 'a 0-200');
  const newer = reading('a 100-600', 'a 100-160, a 500-600');
  const comparison = compareReadingRounds(newer, older);
  // Both read a 100-400, which is 300 characters. The newer round translated 60 of them (100-160),
  // the older one 100 (100-200).
  expect(comparison).toMatchObject({ sharedChars: 300, firstTranslationRatio: 0.2, secondTranslationRatio: 1 / 3 });
  expect(comparison.improvement).toBeCloseTo(1 / 3 - 0.2);
  // The shared round read a 0-100 and the newer one starts at 100: they touch but have nothing in
  // common.
  expect(compareReadingRounds(newer, round)).toMatchObject({ sharedChars: 0, firstTranslationRatio: undefined });
  expect(compareReadingRounds(newer, ReadingRound.fromJson(older.toJson())).sharedChars).toBe(0);
  expect(compareReadingRounds(newer, older.copyWith({ bookKey: 'imp_2' })).sharedChars).toBe(0);
  // Only 250-400 is shared here, and 150 characters are too few for a verdict.
  expect(compareReadingRounds(reading('a 250-600', 'a 500-600'), older).improvement).toBeUndefined();
});
