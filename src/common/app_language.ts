/** The language of the interface; the books keep theirs. */
export type AppLanguage = 'chinese' | 'english';

export const appLanguageNames: Readonly<Record<AppLanguage, string>> = {
  chinese: '简体中文',
  english: 'English',
};

export const appLanguageLocales: Readonly<Record<AppLanguage, string>> = {
  chinese: 'zh-Hans',
  english: 'en',
};

/** What a text chosen at its point of use needs to know of where it is shown. */
export interface LanguageContext {
  readonly appLanguage: AppLanguage;
  readonly isEnglish: boolean;
  /** The text of the interface language. */
  tr(chinese: string, english: string): string;
}
