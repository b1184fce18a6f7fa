import type { LanguageContext } from '../../../common/app_language.ts';
import { chipLabelFor, discoverLevelByValue, discoverLevels } from '../../../data/catalog/discover_level.ts';

export const ratedLevels: readonly number[] = discoverLevels.map(({ level }) => level);

export function levelLabel({ tr }: LanguageContext, level: number): string {
  if (level === 0) return tr('未分级', 'Unrated');
  const known = discoverLevelByValue(level);
  return tr(known ? chipLabelFor(known) : `${level} 档`, `Level ${level}`);
}
