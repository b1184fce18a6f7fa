import type { LanguageContext } from '../common/app_language.ts';

/** The store says so whether or not there was an earlier pack. */
const keptClause = '，已保留原词包';

const englishTexts = new Map([
  ['词包清单加载失败', 'Could not load dictionary packs'],
  ['词包清单里没有该语言', 'This language pack is unavailable'],
  ['词包清单刷新失败，请重试', 'Could not refresh dictionary packs. Try again.'],
  ['校验失败', 'Verification failed.'],
  ['下载失败，请重试', 'Download failed. Try again.'],
  ['词典包解压失败', 'Could not unpack the dictionary.'],
  ['词典文件不完整或语言不匹配', 'The dictionary file is incomplete or in another language.'],
]);

/** An error of the pack store in the interface's language. `packKept`: an earlier pack is still installed. */
export function dictErrorText(
  { isEnglish }: Pick<LanguageContext, 'isEnglish'>,
  error: string,
  { packKept = false } = {},
): string {
  const reason = error.replace(keptClause, '');
  const text = (isEnglish && englishTexts.get(reason)) || reason;
  if (!packKept) return text;
  return isEnglish ? `${text.replace(/\.$/, '')}. Previous pack kept.` : text + keptClause;
}
