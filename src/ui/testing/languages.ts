/*
 * Fixed language contexts whose `tr` picks its first text, Chinese, or its second, English.
 */
import type { LanguageContext } from '../../common/app_language.ts';

export const chinese: LanguageContext = { appLanguage: 'chinese', isEnglish: false, tr: (text) => text };
export const english: LanguageContext = { appLanguage: 'english', isEnglish: true, tr: (_, text) => text };
