/*
 * Offers the interface languages in a choice sheet and passes the chosen one to the controller
 * found through the context. If that fails, the error is logged and a toast asks to try again.
 */
import { type AppLanguage, appLanguageNames } from '../../common/app_language.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import { AppLanguageScope } from '../app_language_scope.tsx';
import type { ViewContext } from '../view_context.ts';
import { showChoiceSheet } from './choice_sheet.tsx';
import { showVunaToast } from './vuna_toast.tsx';

const languages = Object.keys(appLanguageNames) as AppLanguage[];

/** Lets the reader choose the interface language. */
export async function showAppLanguagePicker(context: ViewContext): Promise<void> {
  const controller = AppLanguageScope.maybeOf(context);
  // Without a controller nothing could carry out the choice, so no sheet opens.
  if (!controller) return;
  const chosen = await showChoiceSheet(context, {
    key: 'app-language-picker',
    title: context.tr('界面语言', 'App language'),
    options: languages.map((value) => ({ value, label: appLanguageNames[value], key: `app-language-${value}` })),
    selected: context.appLanguage,
  });
  // Undefined means dismissed; the present language, tapped again, still goes on to the
  // controller.
  if (!chosen) return;
  try {
    // Without the `await` a rejection would slip past the `catch`.
    await controller.choose(chosen);
  } catch (error) {
    debugLog(`The interface language was not stored: ${describeError(error)}`);
    showVunaToast(context, context.tr('无法保存界面语言，请重试', 'Could not save the app language. Try again.'));
  }
}
