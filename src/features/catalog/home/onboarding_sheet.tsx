/*
 * Shows a panel sheet that asks for languages and levels and saves the answers to the profile. The
 * sheet creates its own OnboardingChoices; taps go into it, and the buttons and questions are
 * drawn from it. Skip and submit both save first and then close the route. With levelOnly the
 * language part and the skip button are absent, which leaves the level question for the current
 * language.
 */
import type { LanguageContext } from '../../../common/app_language.ts';
import { catalogLanguageName } from '../../../data/catalog/catalog_labels.ts';
import { defaultLanguages, type DiscoverLang } from '../../../data/catalog/catalog_models.ts';
import { chipLabelFor, type DiscoverLevel, discoverLevels } from '../../../data/catalog/discover_level.ts';
import type { LearningProfile } from '../../../data/learning_profile.ts';
import { TextButton, VunaGradientButton } from '../../../ui/controls/buttons.tsx';
import { showVunaPanelSheet } from '../../../ui/layers/panel_sheet.tsx';
import { useOwned } from '../../../ui/use_notifier.ts';
import { useViewContext, type ViewContext } from '../../../ui/view_context.ts';
import { OnboardingChoices } from './onboarding_choices.ts';
import styles from './onboarding_sheet.module.css';

/**
 * Pairs of Chinese and English, ordered by level from 1 to 5. levelText finds a pair by its
 * position, so the order matters and each level in discoverLevels needs its pair.
 */
const hints = [
  ['能读简单童话和短故事', 'I can read simple tales and short stories'],
  ['能读情节清楚的故事', 'I can read stories with clear plots'],
  ['能读中等长度的小说', 'I can read medium-length novels'],
  ['能读经典长篇', 'I can read long classics'],
  ['能读复杂原著', 'I can read complex original texts'],
] as const;

/** Asks which languages the reader learns and how well they read them; ends when it has been closed in any way. */
export function showDiscoverOnboarding(
  context: ViewContext,
  languages: readonly DiscoverLang[],
  profile: LearningProfile,
  { levelOnly = false } = {},
): Promise<void> {
  // An empty list would leave the sheet without a language to tap or a level to ask for, so the
  // defaults take its place.
  const offered = languages.length > 0 ? languages : defaultLanguages;
  return showVunaPanelSheet(
    context,
    () => <DiscoverOnboardingSheet languages={offered} profile={profile} levelOnly={levelOnly} />,
    {
      key: 'discover-onboarding',
      label: context.tr('语言和水平', 'Language and level'),
      background: 'surface',
      handle: true,
    },
  );
}

interface SheetProps {
  readonly languages: readonly DiscoverLang[];
  readonly profile: LearningProfile;
  readonly levelOnly: boolean;
}

/**
 * The level questions follow the picked languages: a tap on a language adds or removes its block
 * of levels below.
 */
function DiscoverOnboardingSheet({ languages, profile, levelOnly }: SheetProps) {
  const context = useViewContext();
  const { tr } = context;
  const choices = useOwned(() => new OnboardingChoices(profile, levelOnly));
  // The questions come in the order of the offered languages, not in the order of picking. A
  // picked language that isn't offered gets no question, yet it stays in the selection and is
  // submitted with it.
  const chosen = languages.filter(({ code }) => choices.isSelected(code));
  // The route closes after the save has resolved, so whoever waits for the sheet to close finds
  // the answers already in the profile.
  const closeAfter = (saving: Promise<void>) => void saving.then(() => context.route.close());

  return (
    <div className={styles.sheet}>
      {!levelOnly && (
        <section>
          <div className={styles.top}>
            <h2>{tr('你在学哪种语言？', 'Which language are you learning?')}</h2>
            <TextButton
              label={tr('跳过', 'Skip')}
              muted
              onTap={() => closeAfter(choices.skip())}
              testId="onboarding-skip"
            />
          </div>
          <div className={styles.languages}>
            {languages.map((language) => (
              <button
                key={language.code}
                type="button"
                className={styles.choice}
                aria-pressed={choices.isSelected(language.code)}
                data-testid={`onboarding-lang-${language.code}`}
                onClick={() => choices.toggle(language.code)}
              >
                {catalogLanguageName(context, language)}
              </button>
            ))}
          </div>
        </section>
      )}
      {chosen.map((language) => {
        const name = catalogLanguageName(context, language);
        // A single question needs no language name; from two on, the name tells the blocks apart,
        // for the eye and in the aria-label.
        const question =
          chosen.length === 1
            ? tr('你的水平大概是？', "What's your level?")
            : tr(`${name}的水平大概是？`, `What's your level in ${name}?`);
        // The undefined at the end of the levels is the "not sure" button. A language without a
        // level has levelOf undefined, which equals entry?.level there, so that button appears
        // pressed from the start. Its key is 0, which no level uses because they count from 1.
        return (
          <section key={language.code} className={styles.levels} aria-label={question}>
            <h3>{question}</h3>
            {[...discoverLevels, undefined].map((entry) => (
              <button
                key={entry?.level ?? 0}
                type="button"
                className={styles.choice}
                aria-pressed={choices.levelOf(language.code) === entry?.level}
                data-testid={`onboarding-level-${language.code}-${entry?.level ?? 'none'}`}
                onClick={() => choices.choose(language.code, entry?.level)}
              >
                {levelText(context, entry)}
              </button>
            ))}
          </section>
        );
      })}
      <div className={styles.submit}>
        <VunaGradientButton
          label={levelOnly ? tr('完成', 'Done') : tr('开始阅读', 'Start reading')}
          height={52}
          onTap={() => closeAfter(choices.submit())}
          testId="onboarding-submit"
        />
      </div>
    </div>
  );
}

/**
 * Joins the level's chip label and its hint; no entry means "not sure".
 */
function levelText({ tr, isEnglish }: LanguageContext, entry: DiscoverLevel | undefined): string {
  if (!entry) return tr('不确定，先看看', 'Not sure. Let me explore.');
  const label = chipLabelFor(entry, { english: isEnglish });
  // Levels count from 1 and the array from 0, so level 3 takes hints[2], the one on medium-length
  // novels.
  const [chinese, english] = hints[entry.level - 1]!;
  return tr(`${label}：${chinese}`, `${label}: ${english}`);
}
