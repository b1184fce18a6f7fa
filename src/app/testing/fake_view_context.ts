import { createElement, Fragment } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, vi } from 'vitest';
import type { AppLanguage } from '../../common/app_language.ts';
import { AppLanguageController } from '../../ui/app_language_controller.ts';
import { AppPalette } from '../../ui/palette.ts';
import type { AppRoute, ViewContext } from '../../ui/view_context.ts';
import { HistoryNavigator } from '../navigator.ts';
import { FakeBrowser } from './fake_browser.ts';

/** A place on the first page of an app without a screen: sheets and dialogs open, and the test closes them. */
export class FakeViewContext implements ViewContext {
  readonly navigator = new HistoryNavigator(new FakeBrowser());
  readonly languageScope: AppLanguageController;
  readonly colors = AppPalette.light;
  readonly route = this.navigator.top;
  readonly overlay = this.navigator.overlay;
  mounted = true;

  constructor(
    language: AppLanguage = 'chinese',
    readonly scope: object | undefined = undefined,
  ) {
    this.languageScope = new AppLanguageController(undefined, language);
  }

  get appLanguage(): AppLanguage {
    return this.languageScope.appLanguage;
  }

  get isEnglish(): boolean {
    return this.languageScope.isEnglish;
  }

  get isTopRoute(): boolean {
    return this.route.isTop;
  }

  readonly tr = (chinese: string, english: string): string => this.languageScope.tr(chinese, english);

  /** Waits until the sheet or dialog of this name is the topmost, and gives it. */
  layer(name: string): Promise<AppRoute> {
    const onTop = () => {
      expect(this.navigator.top.name).toBe(name);
      return this.navigator.top;
    };
    return vi.waitFor(onTop, { timeout: 10_000, interval: 5 });
  }

  /** The text of the toast on the screen; empty without one. */
  get toast(): string {
    const contents = this.overlay.entries.map(({ content }) => content);
    return renderToStaticMarkup(createElement(Fragment, null, ...contents)).replace(/<[^>]*>/g, '');
  }
}
