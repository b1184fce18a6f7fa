import { type AppLanguage, appLanguageNames } from '../../common/app_language.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import { AppLanguageScope } from '../app_language_scope.tsx';
import { Icon } from '../controls/icons.tsx';
import type { ViewContext } from '../view_context.ts';
import styles from './app_language_picker.module.css';
import { showVunaPanelSheet } from './panel_sheet.tsx';
import { showVunaToast } from './vuna_toast.tsx';

const languages = Object.keys(appLanguageNames) as AppLanguage[];

/** Lets the reader choose the interface language. */
export async function showAppLanguagePicker(context: ViewContext): Promise<void> {
  const controller = AppLanguageScope.maybeOf(context);
  if (!controller) return;
  const label = context.tr('界面语言', 'App language');
  const chosen = await showVunaPanelSheet<AppLanguage>(
    context,
    ({ appLanguage, route }) => (
      <div className={styles.picker} role="radiogroup" aria-label={label}>
        <h2>{label}</h2>
        {languages.map((language) => (
          <button
            key={language}
            type="button"
            role="radio"
            aria-checked={language === appLanguage}
            data-testid={`app-language-${language}`}
            onClick={() => route.close(language)}
          >
            {appLanguageNames[language]}
            {language === appLanguage && <Icon name="check" size={22} />}
          </button>
        ))}
      </div>
    ),
    { key: 'app-language-picker', label, handle: true },
  );
  if (!chosen) return;
  try {
    await controller.choose(chosen);
  } catch (error) {
    debugLog(`The interface language was not stored: ${describeError(error)}`);
    showVunaToast(context, context.tr('无法保存界面语言，请重试', 'Could not save the app language. Try again.'));
  }
}
