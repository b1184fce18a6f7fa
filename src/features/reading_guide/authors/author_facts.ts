import { bookLanguageName } from '../../../common/book_language.ts';
import type { GuideAuthorProfile } from '../../../data/reading_guide/guide_author_profile.ts';
import { localizedField } from '../guide_locale.ts';

/** The country and the languages written in, as far as they are known. */
export function authorFacts(profile: GuideAuthorProfile, locale: string): string[] {
  const languages = profile.writingLanguages.map((tag) => bookLanguageName(tag)).join('、');
  return [localizedField(profile, locale, 'country'), languages].filter((fact) => fact !== '');
}
