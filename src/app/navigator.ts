import type { ReactNode } from 'react';
import { ChangeNotifier } from '../common/change_notifier.ts';
import { Overlay } from '../ui/layers/overlay.ts';
import type { AppNavigator, AppRoute, BackCause, RouteOptions } from '../ui/view_context.ts';
import { HistoryDepth, type HistoryWindow } from './history_depth.ts';

const pageExitDuration = 220;

/** A page, sheet or dialog as the navigator keeps it. */
export class StackedRoute<R = unknown> implements AppRoute<R> {
  closing = false;
  readonly over: boolean;
  readonly exitDuration: number;
  private readonly _backHandlers: ((cause: BackCause) => boolean)[] = [];

  constructor(
    private readonly _navigator: HistoryNavigator,
    readonly id: number,
    readonly name: string,
    /** Absent for the first page, whose content belongs to the view. */
    readonly build: ((route: AppRoute<R>) => ReactNode) | undefined,
    readonly resolve: (result: R | undefined) => void,
    { over = false, exitDuration = pageExitDuration }: RouteOptions = {},
  ) {
    this.over = over;
    this.exitDuration = exitDuration;
  }

  get isTop(): boolean {
    return this._navigator.top === this;
  }

  get isFirst(): boolean {
    return this.build === undefined;
  }

  readonly close = (result?: R): void => {
    this._navigator.closeRoute(this, result);
  };

  addBackHandler(handler: (cause: BackCause) => boolean): () => void {
    this._backHandlers.push(handler);
    if (this.isFirst) this._navigator.fitHistory();
    return () => {
      const index = this._backHandlers.indexOf(handler);
      if (index >= 0) this._backHandlers.splice(index, 1);
      if (this.isFirst) this._navigator.fitHistory();
    };
  }

  /** Back needs an entry in the history to leave. The first page has one only while it wants to be asked. */
  get needsHistoryEntry(): boolean {
    return this.isFirst ? this._backHandlers.length > 0 : !this.closing;
  }

  /** False when nothing came of it. */
  handleBack(cause: BackCause): boolean {
    if (this._backHandlers.toReversed().some((handler) => handler(cause))) return true;
    const closes = cause === 'back' || this.over;
    if (closes) this.close();
    return closes;
  }
}

/** The app's stack of pages, sheets and dialogs, with an entry in the browser's history for each. */
export class HistoryNavigator extends ChangeNotifier implements AppNavigator {
  readonly overlay = new Overlay();
  attention = 0;
  private _routes: readonly StackedRoute[];
  private _nextId = 1;
  private _blocker: ReactNode;
  private _tab: string | undefined;
  private readonly _history: HistoryDepth;

  constructor(window: HistoryWindow) {
    super();
    this._routes = [new StackedRoute(this, 0, '/', undefined, () => {})];
    this._history = new HistoryDepth(window, () => this.back());
  }

  override dispose(): void {
    this._history.dispose();
    super.dispose();
  }

  /** From the first to the topmost, with those that are still leaving the screen. */
  get routes(): readonly StackedRoute[] {
    return this._routes;
  }

  get top(): StackedRoute {
    return this._routes.findLast((route) => !route.closing)!;
  }

  get blocker(): ReactNode {
    return this._blocker;
  }

  get canPop(): boolean {
    return !this.top.isFirst;
  }

  get place(): unknown {
    return this.top.isFirst ? this._tab : this.top;
  }

  showTab(name: string): void {
    this._tab = name;
  }

  push<R = void>(
    name: string,
    build: (route: AppRoute<R>) => ReactNode,
    options?: RouteOptions,
  ): Promise<R | undefined> {
    return new Promise((resolve) => {
      const route = new StackedRoute<R>(this, this._nextId++, name, build, resolve, options);
      this._change([...this._routes, route as StackedRoute]);
    });
  }

  back(): void {
    this.attention++;
    if (!this._blocker) this.top.handleBack('back');
  }

  /** False when there was nothing to take away. */
  escape(): boolean {
    this.attention++;
    return !this._blocker && this.top.handleBack('escape');
  }

  block(layer: ReactNode): void {
    this._blocker = layer;
    this.notifyListeners();
  }

  popToFirst(): void {
    this._closeFrom(1);
  }

  popThrough(name: string): void {
    const index = this._routes.findIndex((route) => route.name === name && !route.closing);
    if (index > 0) this._closeFrom(index);
  }

  closeRoute<R>(route: StackedRoute<R>, result: R | undefined): void {
    if (route.closing || route.isFirst) return;
    const leavesInSight = route.isTop && route.exitDuration > 0;
    const remove = () => this._change(this._routes.filter((other) => other !== route));
    route.closing = true;
    if (leavesInSight) {
      this._change([...this._routes]);
      setTimeout(remove, route.exitDuration);
    } else {
      remove();
    }
    route.resolve(result);
  }

  fitHistory(): void {
    if (!this.disposed) this._history.set(this._routes.filter((route) => route.needsHistoryEntry).length);
  }

  private _closeFrom(index: number): void {
    // From below, so that only the topmost is seen leaving.
    for (const route of this._routes.slice(index)) route.close();
  }

  private _change(routes: readonly StackedRoute[]): void {
    this._routes = routes;
    this.fitHistory();
    this.notifyListeners();
  }
}
