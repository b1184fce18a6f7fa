import { createContext, type ReactNode, useLayoutEffect } from 'react';
import type { AppLanguageController } from './app_language_controller.ts';
import { useNotifier } from './use_notifier.ts';

export const LanguageScopeContext = createContext<AppLanguageController | undefined>(undefined);

export const AppLanguageScope = {
  /** The controller of the interface language around a place on the screen. */
  maybeOf(context: { readonly languageScope: AppLanguageController | undefined }): AppLanguageController | undefined {
    return context.languageScope;
  },
};

/** Gives everything inside it the interface language, and draws it again when that changes. */
export function AppLanguageHost({ controller, children }: { controller: AppLanguageController; children: ReactNode }) {
  useNotifier(controller);
  const locale = controller.locale;
  useLayoutEffect(() => {
    document.documentElement.lang = locale;
  }, [locale]);
  return <LanguageScopeContext value={controller}>{children}</LanguageScopeContext>;
}
