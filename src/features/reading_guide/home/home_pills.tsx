/*
 * Shows the level and language in effect as pills and lets the reader change them. A pill opens
 * its sheet, waits for the answer and passes it to the state, which applies it at once; a
 * rejection then means that the storing failed, and a toast says so.
 */
import { bookLanguageName } from '../../../common/book_language.ts';
import { LevelPill } from '../../../ui/books/level_pill.tsx';
import { showVunaToast } from '../../../ui/layers/vuna_toast.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import type { GuideHomeState } from './guide_home_state.ts';
import styles from './home.module.css';
import { showLanguageSheet, showLevelSheet } from './home_sheets.tsx';

/** The level and the language that the recommendations are for. */
export function HomePills({ state }: { readonly state: GuideHomeState }) {
  const context = useViewContext();
  const { tr, isEnglish } = context;
  const { effectiveLanguage: language, effectiveLevel: level, languageChoices } = state;

  const notSaved = () => {
    // The storing may fail after the reader has left, when the toast has no page to belong to.
    if (context.mounted)
      showVunaToast(context, tr('筛选已切换，但无法保存推荐偏好', "Filters changed, but couldn't be saved."));
  };
  const editLevel = async () => {
    const chosen = await showLevelSheet(context, level);
    // The sheet gives 0 for all levels while the state wants undefined: 3 stays 3, 0 becomes
    // undefined, and the undefined of a dismissed sheet changes nothing.
    if (chosen !== undefined && context.mounted) await state.chooseLevel(chosen || undefined).catch(notSaved);
  };
  const editLanguage = async () => {
    const chosen = await showLanguageSheet(context, languageChoices, language);
    // Compared with undefined instead of tested for truth, because "" is a real answer here.
    if (chosen !== undefined && context.mounted) await state.chooseLanguage(chosen).catch(notSaved);
  };

  const languageName = language ? bookLanguageName(language, { english: isEnglish }) : tr('全部', 'All');
  return (
    <div className={styles.pills}>
      <LevelPill
        label={level ? tr(`难度 L${level}`, `Level L${level}`) : tr('阅读难度', 'Reading level')}
        onTap={editLevel}
        testId="guide-home-level"
      />
      {languageChoices.length > 0 && (
        <LevelPill
          label={`${tr('语言', 'Language')} · ${languageName}`}
          onTap={editLanguage}
          testId="guide-home-language"
        />
      )}
    </div>
  );
}
