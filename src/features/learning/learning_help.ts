import { showExplanation } from '../../ui/layers/explanation_dialog.tsx';
import type { ViewContext } from '../../ui/view_context.ts';

export function showLearningHelp(context: ViewContext, onDevice: boolean): Promise<void> {
  const { tr } = context;
  return showExplanation(context, tr('阅读数据说明', 'About reading data'), [
    tr(
      '独立阅读占比反映查看翻译的依赖程度，不能代表理解正确率。覆盖指标从本版本开始采集，历史时长不补算。',
      'Independent reading share tracks how much you rely on translations. Tracking began in this version. Earlier reading time is excluded.',
    ),
    onDevice
      ? tr('阅读与查词记录仅保存在本机。', 'Reading and lookup records stay on this device.')
      : tr(
          '含其他设备的累计快照时，同一原文跨设备尚未去重。',
          'Totals that include other devices may count the same text more than once.',
        ),
    tr(
      '自主阅读指数反映在该难度下对翻译的依赖，不能当作考试等级。已读不满 5000 字符显示样本不足。当前筛选范围内按已读字符加权；单书与同级别筛选更便于比较。',
      'The independent reading score measures translation use at the selected difficulty. It appears after 5,000 characters. Scores are weighted by characters read. Compare within one book or at the same level.',
    ),
    tr(
      '组合图中，时长、翻译按所示日期的峰值缩放，自主阅读指数使用0–100；点击日期查看实际数值与当前范围累计。',
      'The chart scales time and translations to the peaks of the days shown and shows the independent reading score from 0 to 100. Tap a date to see actual values and totals.',
    ),
    tr(
      '阅读进度是当前读到的位置。全书词数是词符总数。阅读时长与有效停留是两套计时，不加在一起。',
      'Progress shows your current position. Book word count measures all words in the text. Reading time and focused time are separate measures.',
    ),
  ]);
}
