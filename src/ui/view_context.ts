import { createContext, type ReactNode, use, useEffect, useMemo, useRef } from 'react';
import type { AppLanguage, LanguageContext } from '../common/app_language.ts';
import type { ChangeNotifier, ValueNotifier } from '../common/change_notifier.ts';
import type { AppLanguageController } from './app_language_controller.ts';
import { LanguageScopeContext } from './app_language_scope.tsx';
import type { Overlay } from './layers/overlay.ts';
import { type AppColors, themeColors } from './palette.ts';
import { useNotifier } from './use_notifier.ts';

/** Escape takes away what lies on a page, like Back, but never the page itself. */
export type BackCause = 'back' | 'escape';

/** One page, sheet or dialog on the navigator's stack. */
export interface AppRoute<R = unknown> {
  readonly name: string;
  /** No other page, sheet or dialog lies over it. */
  readonly isTop: boolean;
  readonly isFirst: boolean;
  /** It has been closed and is only still leaving the screen. */
  readonly closing: boolean;
  /** Takes it off the stack, also from below others, and resolves its opener's promise. The first page stays. */
  close(result?: R): void;
  /**
   * Asked before Back closes the route, the last added first; true means that Back has been dealt with.
   * Returns the function that ends it. Components use `useBackHandler`. While the first page has one, Back can't leave the app.
   */
  addBackHandler(handler: (cause: BackCause) => boolean): () => void;
}

export interface RouteOptions {
  /** A sheet or dialog: it draws itself, and what lies below stays visible. */
  readonly over?: boolean;
  /** How long it stays on the screen after closing, for its last movement, in milliseconds. */
  readonly exitDuration?: number;
}

/** The stack of pages, sheets and dialogs; those below keep their state. The system's Back closes the topmost. */
export interface AppNavigator extends Pick<ChangeNotifier, 'addListener' | 'removeListener'> {
  readonly overlay: Overlay;
  /** Changes whenever the reader turns to something, by a tap, Back or Escape. */
  readonly attention: number;
  /** The first page is not alone. */
  readonly canPop: boolean;
  /** What the reader has before them. What took a while to come may open only while this is what it was at their tap. */
  readonly place: unknown;
  /** The first page shows this one of its tabs. */
  showTab(name: string): void;
  /** Opens a page; resolves with what it was closed with, undefined after Back. */
  push<R = void>(
    name: string,
    build: (route: AppRoute<R>) => ReactNode,
    options?: RouteOptions,
  ): Promise<R | undefined>;
  /** Does what the system's Back does: the topmost route may refuse. */
  back(): void;
  popToFirst(): void;
  /** Closes the page of this name, if one is open, and all that lies over it. */
  popThrough(name: string): void;
  /** Lays something over all pages, also over later ones, for as long as the app runs; only toasts stay above it. */
  block(layer: ReactNode): void;
}

/** Where something stands on the screen; functions outside a component take it as their first argument. */
export interface ViewContext extends LanguageContext {
  readonly languageScope: AppLanguageController | undefined;
  readonly colors: AppColors;
  /** The colours of the `PaletteScope` around it. */
  readonly paletteScope?: ValueNotifier<AppColors> | undefined;
  readonly navigator: AppNavigator;
  /** The page, sheet or dialog around it. */
  readonly route: AppRoute;
  readonly overlay: Overlay | undefined;
  /** False once the component has left the screen for good; a covered page is still mounted. */
  readonly mounted: boolean;
  readonly isTopRoute: boolean;
  /** The services around it, read through `AppScope` or `CoreScope`. */
  readonly scope: object | undefined;
}

export const NavigatorContext = createContext<AppNavigator | undefined>(undefined);
export const RouteContext = createContext<AppRoute | undefined>(undefined);
export const CoveredContext = createContext(false);
/** Two pages or more lie over it, so that no single step back shows it. */
export const BuriedContext = createContext(false);
export const PaletteContext = createContext<ValueNotifier<AppColors> | undefined>(undefined);
/** Filled by the app's scope of services. */
export const ScopeContext = createContext<object | undefined>(undefined);

class ElementContext implements ViewContext {
  constructor(
    private readonly _life: { readonly current: boolean },
    readonly languageScope: AppLanguageController | undefined,
    readonly scope: object | undefined,
    readonly paletteScope: ValueNotifier<AppColors> | undefined,
    private readonly _navigator: AppNavigator | undefined,
    private readonly _route: AppRoute | undefined,
  ) {}

  get mounted(): boolean {
    return this._life.current;
  }

  get appLanguage(): AppLanguage {
    return this.languageScope?.appLanguage ?? 'chinese';
  }

  get isEnglish(): boolean {
    return this.appLanguage === 'english';
  }

  /** Bound, so that a component can take it out of its context. */
  readonly tr = (chinese: string, english: string): string => (this.isEnglish ? english : chinese);

  get colors(): AppColors {
    return (this.paletteScope ?? themeColors).value;
  }

  get navigator(): AppNavigator {
    if (!this._navigator) throw new Error('There is no navigator around this element.');
    return this._navigator;
  }

  get overlay(): Overlay | undefined {
    return this._navigator?.overlay;
  }

  get route(): AppRoute {
    if (!this._route) throw new Error('There is no page around this element.');
    return this._route;
  }

  get isTopRoute(): boolean {
    return this._route?.isTop ?? true;
  }
}

/** The same object for the life of the component; the component is drawn again when language or colours change. */
export function useViewContext(): ViewContext {
  const languageScope = useNotifier(use(LanguageScopeContext));
  const scope = use(ScopeContext);
  const navigator = use(NavigatorContext);
  const route = use(RouteContext);
  const paletteScope = use(PaletteContext);
  useNotifier(paletteScope ?? themeColors);
  const life = useRef(true);
  useEffect(() => {
    life.current = true;
    return () => {
      life.current = false;
    };
  }, []);
  return useMemo(
    () => new ElementContext(life, languageScope, scope, paletteScope, navigator, route),
    [languageScope, scope, paletteScope, navigator, route],
  );
}

/** Another page lies over the component's; sheets and dialogs don't count. */
export function useCovered(): boolean {
  return use(CoveredContext);
}

/** While the component is on the screen, Back and Escape ask it first; true means that it has dealt with them. */
export function useBackHandler(handler: (cause: BackCause) => boolean): void {
  const route = use(RouteContext);
  const latest = useRef(handler);
  useEffect(() => {
    latest.current = handler;
  });
  useEffect(() => route?.addBackHandler((cause) => latest.current(cause)), [route]);
}
