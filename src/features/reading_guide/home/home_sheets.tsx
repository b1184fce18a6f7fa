/*
 * Asks the reader for a language or a level in a panel sheet and resolves with the answer. The
 * language sheet closes on the choice itself, while the level sheet holds the choice back until
 * the Done button. In both, the value for all differs from the undefined of a dismissed sheet, so
 * callers must compare with undefined.
 */
import { useId, useState } from 'react';
import { guideLevels } from '../../../data/reading_guide/reading_guide_preferences.ts';
import { FilterPanel } from '../../../ui/books/filter_panel.tsx';
import { VunaGradientButton } from '../../../ui/controls/buttons.tsx';
import { Icon } from '../../../ui/controls/icons.tsx';
import { showVunaPanelSheet } from '../../../ui/layers/panel_sheet.tsx';
import { useViewContext, type ViewContext } from '../../../ui/view_context.ts';
import guideStyles from '../guide.module.css';
import { guideLanguageOptions, guideLevelLabel } from '../guide_labels.ts';
import { RadioCard } from '../radio_card.tsx';
import styles from './home.module.css';

/**
 * Spread into the options of both sheets, so that they keep the same handle and height limit.
 */
const frame = { handle: true, maxExtent: 0.85 };

/** By level; 0 is all of them. */
const descriptions = [
  ['先看看所有难度的推荐', 'See recommendations from all levels'],
  ['语言较简单，适合从短故事和清晰情节开始', 'Simple language, short stories, and easy-to-follow plots'],
  ['常用词汇为主，尝试更完整的故事与人物描写', 'Mostly common vocabulary with fuller plots and characters'],
  ['词汇和句式更丰富，逐步适应较长叙事', 'Richer vocabulary and sentence patterns in longer stories'],
  ['较多复杂句式与文化背景，需要更细致阅读', 'Complex sentences and cultural references that reward close reading'],
  ['语言风格与文学表达更复杂，适合深入探索', 'Sophisticated styles and literary language for deeper exploration'],
] as const;

/** Resolves with a language, "" for all, or nothing when it was dismissed. */
export function showLanguageSheet(context: ViewContext, languages: readonly string[], selected: string) {
  const title = context.tr('原著语言', 'Book language');
  const options = guideLanguageOptions(context, languages);
  // `route.close` itself is the select handler, so one tap makes the chosen value the sheet's
  // result.
  return showVunaPanelSheet<string>(
    context,
    ({ route }) => (
      <>
        <h2 className={guideStyles.sheetTitle}>{title}</h2>
        <FilterPanel group="guide-language" options={options} selected={selected} onSelect={route.close} />
      </>
    ),
    { ...frame, label: title },
  );
}

/** Resolves with a level, 0 for all, or nothing when it was dismissed. */
export function showLevelSheet(context: ViewContext, level: number | undefined) {
  const title = context.tr('阅读难度', 'Reading level');
  // No level becomes 0, so the radio for all levels starts out selected, and Done without another
  // tap returns 0, which can't be mistaken for a dismissal.
  return showVunaPanelSheet<number>(context, () => <ReadingGuideLevelSheet title={title} level={level ?? 0} />, {
    ...frame,
    label: title,
  });
}

function ReadingGuideLevelSheet({ title, level }: { readonly title: string; readonly level: number }) {
  // Taken inside the sheet, so that `context.route` is the sheet's own route; closing it with a
  // value settles the promise of `showLevelSheet`.
  const context = useViewContext();
  const { tr } = context;
  // Only a draft: tapping level 4 and then dismissing the sheet leaves the old level in place.
  const [selected, setSelected] = useState(level);
  // Used twice: as the id of the lead text that labels the radio group, and as the name the radios
  // share, which must be unique so that they exclude only each other.
  const group = useId();
  // 0 comes last among the radios but takes the first description, because `descriptions` is
  // indexed by the level itself: 0 reads entry 0, 5 reads entry 5. A further level needs an entry
  // there, or reading its text would throw.
  return (
    <>
      <h2 className={guideStyles.sheetTitle}>{title}</h2>
      <p id={group} className={styles.sheetLead}>
        {tr('选择想尝试的原著难度', 'Choose a reading level')}
      </p>
      <div className={styles.levelChoices} role="radiogroup" aria-labelledby={group}>
        {([...guideLevels, 0] as const).map((value) => (
          <RadioCard
            key={value}
            group={group}
            title={value ? guideLevelLabel(context, value) : tr('不限难度', 'All levels')}
            lines={[tr(descriptions[value][0], descriptions[value][1])]}
            selected={value === selected}
            mark={value === selected && <Icon name="check" size={22} />}
            onSelect={() => setSelected(value)}
            testId={`guide-home-level-option-${value || 'all'}`}
          />
        ))}
        <p>
          {tr(
            'L1—L5 是 Vuna 选书参考；原著、译本与改写本分别评估。',
            'Vuna levels L1–L5 are a guide to choosing books. Originals, translations, and adaptations are assessed separately.',
          )}
        </p>
      </div>
      <div className={styles.confirm}>
        <VunaGradientButton
          label={tr('完成', 'Done')}
          height={52}
          onTap={() => context.route.close(selected)}
          testId="guide-level-confirm"
        />
      </div>
    </>
  );
}
