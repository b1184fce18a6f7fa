import type { LanguageContext } from '../../../common/app_language.ts';

const chineseNames = ['A2 入门', 'B1 初阶', 'B2 中阶', 'C1 高阶', 'C2 进阶'];

export const ratedLevels: readonly number[] = [1, 2, 3, 4, 5];

export function levelLabel({ tr }: LanguageContext, level: number): string {
  if (level === 0) return tr('未分级', 'Unrated');
  return tr(chineseNames[level - 1] ?? `${level} 档`, `Level ${level}`);
}
