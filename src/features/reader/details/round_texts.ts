/*
 * Makes the texts for the rounds of a book: the filter's options, and a summary of how much
 * translation was used. The options number and date the rounds from a list in chronological order.
 * The summary sums the counts of all shown rounds or takes those of one, then adds a comparison of
 * the two newest rounds with text, whichever round is selected.
 */
import type { LanguageContext } from '../../../common/app_language.ts';
import { clamp } from '../../../common/clamp.ts';
import { englishCount } from '../../../common/format/english_count.ts';
import { formatPercent } from '../../../common/format/format_number.ts';
import { sumCounts } from '../../../data/reading/reading_activity.ts';
import { compareReadingRounds } from '../../../data/reading/reading_comparison.ts';
import { readingRoundDateLabel } from '../../../data/reading/reading_detail_data.ts';
import { newestFirst, type ReadingRound } from '../../../data/reading/reading_round.ts';
import { ReadingRoundWithText } from '../../../data/reading/reading_round_with_text.ts';
import type { LearningFilterOption } from '../../../ui/controls/learning_filter_button.tsx';

export interface RoundSummary {
  readonly heading: string;
  readonly shares: string;
  readonly lookups: string;
  /**
   * Undefined while fewer than two rounds have text to compare.
   */
  readonly comparison: string | undefined;
}

/** The overview, then the rounds from the newest back; those of one day are told apart by their number. */
export function roundOptions(
  { tr, isEnglish }: LanguageContext,
  chronological: readonly ReadingRound[],
): readonly LearningFilterOption<string | undefined>[] {
  // A round still being read is dated by its last update. The list stays parallel to
  // `chronological`, which the lookup by index below relies on.
  const dates = chronological.map((round) => readingRoundDateLabel(round.finishedAt ?? round.updatedAt, isEnglish));
  const rounds = chronological.map(({ id, finishedAt }, index) => {
    const date = dates[index]!;
    // A label that occurs once has the same first and last index. With the dates A, B, B the
    // second round gets 1 and 2, so it is numbered as round 2, and the first stays without a
    // number.
    const shared = dates.indexOf(date) !== dates.lastIndexOf(date);
    const number = shared ? tr(`（第 ${index + 1} 轮）`, ` (Round ${index + 1})`) : '';
    const open = finishedAt ? '' : tr(' · 在读', ' · Reading');
    return { value: id, label: date + number + open, key: `reading-detail-round-${id}` };
  });
  // Reversed only after numbering, so round 1 remains the oldest. The array is a fresh one from
  // `map`, and the caller's list keeps its order.
  return [{ value: undefined, label: tr('总览', 'Overview'), key: 'reading-detail-round-all' }, ...rounds.reverse()];
}

/** How much help the shown rounds needed; none before there is a round. */
export function roundSummary(
  context: LanguageContext,
  shown: readonly ReadingRound[],
  all: readonly ReadingRound[],
  selectedId: string | undefined,
): RoundSummary | undefined {
  const { tr } = context;
  // The newest round with text goes before one of which only counts are known.
  const focus = withText(shown)[0] ?? shown[0];
  if (!focus?.id) return undefined;
  // With a single round there is nothing to sum up, so it gets the heading of a single record even
  // when nothing is selected.
  const isOverview = selectedId === undefined && all.length >= 2;
  const counts = sumCounts(isOverview ? shown : [focus]);
  // With 1000 characters read and 250 translated, coverage is 0.25 and independent reading 0.75.
  // The clamp keeps both shares within 0 to 1 when more was translated than read; with nothing
  // read there is no share at all.
  const coverage = counts.readChars > 0 ? clamp(counts.translatedChars / counts.readChars, 0, 1) : undefined;
  const [alone, helped] = [formatPercent(coverage === undefined ? undefined : 1 - coverage), formatPercent(coverage)];
  const { wordLookups: words, sentenceLookups: sentences, paragraphLookups: paragraphs } = counts;
  return {
    heading: isOverview ? tr('总览翻译数据', 'Translation overview') : tr('阅读记录', 'Reading records'),
    shares: tr(
      `本轮独立阅读 ${alone} · 翻译覆盖 ${helped}`,
      `Independent reading ${alone} · Translation coverage ${helped}`,
    ),
    lookups: tr(
      `查词 ${words} · 译句 ${sentences} · 译段 ${paragraphs} 次`,
      `Word lookups ${words} · Sentence translations ${sentences} · Paragraph translations ${paragraphs}`,
    ),
    comparison: comparisonText(context, all),
  };
}

function comparisonText({ tr }: LanguageContext, rounds: readonly ReadingRound[]): string | undefined {
  const [newer, older] = withText(rounds);
  if (!newer || !older) return undefined;
  const { sharedChars, improvement } = compareReadingRounds(newer, older);
  if (improvement === undefined) {
    return tr(
      `共同阅读 ${sharedChars} 字符，达到 200 字符后展示重读比较`,
      `${englishCount(sharedChars, 'character')} in common. Compare rereads after 200.`,
    );
  }
  // The sign goes into the wording and the size into the number: an improvement of -0.125 reads as
  // "rose by 12.5".
  const points = (Math.abs(improvement) * 100).toFixed(1);
  const direction = improvement >= 0 ? tr('下降', 'fell') : tr('上升', 'rose');
  return tr(
    `同段 ${sharedChars} 字符：翻译依赖${direction} ${points} 个百分点`,
    `${englishCount(sharedChars, 'character')} in common. Translation use ${direction} by ${points} percentage points.`,
  );
}

/** Those read on this device, the newest first: of the others only the counts are known. */
function withText(rounds: readonly ReadingRound[]): readonly ReadingRound[] {
  return newestFirst(rounds.filter((round) => round instanceof ReadingRoundWithText));
}
