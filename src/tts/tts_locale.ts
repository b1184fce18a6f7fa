const locales: Readonly<Record<string, string>> = {
  zh: 'zh-CN',
  'zh-Hans': 'zh-CN',
  'zh-CN': 'zh-CN',
  'zh-Hant': 'zh-TW',
  'zh-TW': 'zh-TW',
  'zh-HK': 'zh-TW',
  en: 'en-US',
  'en-US': 'en-US',
  'en-GB': 'en-US',
  es: 'es-ES',
  'es-ES': 'es-ES',
  fr: 'fr-FR',
  'fr-FR': 'fr-FR',
  de: 'de-DE',
  'de-DE': 'de-DE',
};

/** The locale in which a language is spoken; a code that isn't known stays as it is. */
export function ttsLocaleFor(lang: string): string {
  return Object.hasOwn(locales, lang) ? locales[lang]! : lang;
}
