import type { LanguageContext } from '../../common/app_language.ts';
import { bookLanguageName } from '../../common/book_language.ts';
import type { GuideDifficulty, GuideItem } from '../../data/reading_guide/guide_item.ts';
import type { GuideCategory } from '../../data/reading_guide/reading_guide_snapshot.ts';

const levelNames = [
  ['轻松起步', 'Getting started'],
  ['渐入佳境', 'Building confidence'],
  ['进阶阅读', 'Intermediate'],
  ['深入挑战', 'Advanced'],
  ['文学探索', 'Literary exploration'],
] as const;

/** Of a work, where `levelNames` speak of the reader. */
const chineseDifficulties = ['轻松入门', '基础阅读', '进阶阅读', '深度阅读', '挑战原著'];

const lengthNames = {
  short: ['短篇／短书', 'Short'],
  medium: ['中篇', 'Medium'],
  long: ['长篇', 'Long'],
  unknown: ['篇幅待确认', 'Length unknown'],
} as const;

const editionNames = {
  original: ['原著', 'Original'],
  translation: ['译本', 'Translation'],
  adapted: ['改写本', 'Adaptation'],
  unknown: ['版本待确认', 'Edition unverified'],
} as const;

const englishCategories = new Map([
  ['fantasy', 'Fantasy & fairy tales'],
  ['mystery', 'Mystery'],
  ['adventure', 'Adventure & travel'],
  ['growth', 'Coming of age'],
  ['romance', 'Romance'],
  ['horror', 'Horror'],
  ['science_fiction', 'Science fiction'],
  ['humor', 'Humor & satire'],
  ['history', 'History & society'],
  ['biography', 'Biography'],
  ['poetry_drama', 'Poetry & drama'],
  ['literature', 'Literary classics'],
]);

export function guideLevelName({ tr }: LanguageContext, level: number): string {
  const [chinese, english] = levelNames[level - 1]!;
  return tr(chinese, english);
}

/** "L3 · Intermediate". */
export function guideLevelLabel(context: LanguageContext, level: number): string {
  return `L${level} · ${guideLevelName(context, level)}`;
}

export function guideLengthName({ tr }: LanguageContext, length: GuideItem['length']): string {
  const [chinese, english] = lengthNames[length];
  return tr(chinese, english);
}

export function guideEditionName({ tr }: LanguageContext, { edition }: GuideItem): string {
  const [chinese, english] = editionNames[edition];
  return tr(chinese, english);
}

function guideDifficultyName(context: LanguageContext, { min, max }: GuideDifficulty): string {
  if (min === 0) return context.tr('难度待评估', 'Unrated');
  if (min !== max) return `L${min}–L${max}`;
  return context.tr(`L${min} ${chineseDifficulties[min - 1]}`, guideLevelLabel(context, min));
}

export function guideCategoryName({ tr }: LanguageContext, { id, label }: GuideCategory): string {
  return tr(label, englishCategories.get(id) ?? label);
}

export function guideBookStatus(context: LanguageContext, { difficulty, length }: GuideItem): string {
  return `${guideDifficultyName(context, difficulty)} · ${guideLengthName(context, length)}`;
}

export function guideLanguageOptions({ tr, isEnglish }: LanguageContext, languages: readonly string[]) {
  return [
    { value: '', label: tr('全部语言', 'All languages') },
    ...languages.map((value) => ({ value, label: bookLanguageName(value, { english: isEnglish }) })),
  ];
}
