/*
 * Shows the facts about a work: reading level, length, a row of chips and the description. The
 * component picks the texts for the reader's language, and two small functions format the level
 * and the word count. Missing figures change what is shown instead of leaving a gap: a work
 * without a word count has its length name moved into the large figure.
 */
import type { LanguageContext } from '../../../common/app_language.ts';
import { bookLanguageName } from '../../../common/book_language.ts';
import { englishCount } from '../../../common/format/english_count.ts';
import type { GuideDifficulty, GuideItem } from '../../../data/reading_guide/guide_item.ts';
import type { GuideCategory } from '../../../data/reading_guide/reading_guide_snapshot.ts';
import { AppCard } from '../../../ui/pages/app_card.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import { guideCategoryName, guideEditionName, guideLengthName } from '../guide_labels.ts';
import { localizedDescription, readingGuideDeviceLocale } from '../guide_locale.ts';
import styles from './detail.module.css';

export interface WorkFactsProps {
  readonly item: GuideItem;
  readonly categories: readonly GuideCategory[];
}

export function WorkFacts({ item, categories }: WorkFactsProps) {
  const context = useViewContext();
  const { tr, isEnglish } = context;
  const length = guideLengthName(context, item.length);
  // A count of 0 means none is known. With a count, the figure is the number and the length name
  // is its caption; without one, the length name is the figure and the caption just says "Length".
  const counted = item.wordCount > 0;
  // The genres come in the order of the given categories, not in that of the work's tags, and a
  // tag without a matching category is dropped. Language and edition always follow them.
  const chips = [
    ...categories.filter(({ id }) => item.tags.includes(id)).map((category) => guideCategoryName(context, category)),
    bookLanguageName(item.language, { english: isEnglish }),
    guideEditionName(context, item),
  ];
  // The chips are keyed by position, since two of them could carry the same text; they hold no
  // state that could end up on the wrong one.
  return (
    <div className={styles.facts}>
      <div className={styles.figures}>
        <p>
          <strong>{levelRange(context, item.difficulty)}</strong>
          {tr('阅读难度', 'Reading level')}
        </p>
        <p>
          <strong>{counted ? wordCount(context, item.wordCount) : length}</strong>
          {counted ? length : tr('篇幅', 'Length')}
        </p>
      </div>
      <ul className={styles.chips}>
        {chips.map((chip, index) => (
          <li key={index}>{chip}</li>
        ))}
      </ul>
      <AppCard radius={12}>
        <p className={styles.intro} data-testid="guide-intro-text">
          {localizedDescription(item, readingGuideDeviceLocale(context))}
        </p>
      </AppCard>
    </div>
  );
}

/**
 * A minimum of 0 marks a work without a rating, whatever the maximum says. Otherwise 3 and 3 give
 * "L3", and 3 and 5 give "L3–L5".
 */
function levelRange({ tr }: LanguageContext, { min, max }: GuideDifficulty): string {
  if (min === 0) return tr('待评估', 'Unrated');
  return min === max ? `L${min}` : `L${min}–L${max}`;
}

/**
 * Chinese counts large numbers in units of ten thousand: 9999 stays "9999词", 10,000 becomes
 * "1.0万词" and 123,456 becomes "12.3万词". The English text gets the unrounded count.
 */
function wordCount({ tr }: LanguageContext, count: number): string {
  return tr(count < 10_000 ? `${count}词` : `${(count / 10_000).toFixed(1)}万词`, englishCount(count, 'word'));
}
