import type { LanguageContext } from '../../../common/app_language.ts';

/** Of every button that starts or stops automatic paging. */
export function autoPageLabel({ tr }: LanguageContext, isRunning: boolean): string {
  return isRunning ? tr('关闭自动翻页', 'Stop auto-turn') : tr('开启自动翻页', 'Start auto-turn');
}
