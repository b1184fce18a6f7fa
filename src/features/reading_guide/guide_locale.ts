import { appLanguageLocales, type LanguageContext } from '../../common/app_language.ts';
import type { GuideAuthorProfile } from '../../data/reading_guide/guide_author_profile.ts';
import type { Localizations } from '../../data/reading_guide/guide_fields.ts';
import type { GuideItem } from '../../data/reading_guide/guide_item.ts';

export function readingGuideDeviceLocale({ appLanguage }: LanguageContext): string {
  return appLanguageLocales[appLanguage];
}

/** Whether a reader of the one can read the other. */
export function guideLanguagesMatch(a: string, b: string): boolean {
  return b !== '' && languageFamily(a) === languageFamily(b);
}

/** The title to show beside the work's own; empty where none is needed or known. */
export function localizedTitle(item: GuideItem, locale: string): string {
  const { localizations, title, language, originalLanguage } = item;
  if (guideLanguagesMatch(locale, originalLanguage) || guideLanguagesMatch(locale, language)) return '';
  const locales = guideLanguagesMatch('zh-Hans', language) ? [locale] : [locale, 'zh-Hans'];
  const translated = guideLocalizedValue(localizations, locales, 'title');
  return translated === title ? '' : translated;
}

/** The name to show beside the author's own; empty where none is needed or known. */
export function localizedName({ localizations, nameOrig, nameLanguage }: GuideAuthorProfile, locale: string): string {
  const translated = guideLocalizedValue(localizations, [locale], 'name');
  return guideLanguagesMatch(locale, nameLanguage) || translated === nameOrig ? '' : translated;
}

export function localizedDescription({ localizations }: GuideItem, locale: string): string {
  return guideLocalizedValue(localizations, [locale, 'en', 'zh-Hans'], 'guide');
}

export function localizedField(
  { localizations }: GuideAuthorProfile,
  locale: string,
  field: 'country' | 'bio',
): string {
  return guideLocalizedValue(localizations, [locale, 'en', 'zh-Hans'], field);
}

/** Of the first locale that has the field, under its own tag or that of its family. */
function guideLocalizedValue<F extends string>(
  records: Localizations<F>,
  locales: readonly string[],
  field: F,
): string {
  const candidates = locales.flatMap((locale) => [locale.toLowerCase(), languageFamily(locale)]);
  return candidates.map((tag) => records.get(tag)?.[field]).find(Boolean) ?? '';
}

function languageFamily(tag: string): string {
  const [language = '', ...rest] = tag.toLowerCase().split('-');
  if (language !== 'zh') return language;
  const byRegion = !rest.includes('hans') && rest.some((part) => ['tw', 'hk', 'mo'].includes(part));
  return rest.includes('hant') || byRegion ? 'zh-hant' : 'zh-hans';
}
