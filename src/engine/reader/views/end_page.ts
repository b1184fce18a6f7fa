import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { logFailure } from '../../../common/debug_log.ts';
import type { ReaderEngine } from '../reader_engine.ts';
import type { PageScreen } from './page_screen.ts';
import type { HostRef } from './reader_view_host.ts';
import type { TurnPlace } from './turn_place.ts';

/** So long a turn waits for what the end page shows; what comes later fills it in. In ms. */
const longestWait = 300;

/** The page after the book's last one. It is an element of the screen and lies under the canvas with the pages. */
export class EndPage extends ChangeNotifier {
  private _element: HTMLElement | undefined;
  private _x = 0;
  private _isMounted = false;
  private _isShown = false;
  private _preparing: Promise<boolean> | undefined;
  /** Rises to void what waits. */
  private _epoch = 0;

  constructor(
    private readonly _engine: ReaderEngine,
    private readonly _screen: PageScreen,
    private readonly _host: HostRef,
    private readonly _turnPlace: () => TurnPlace,
  ) {
    super();
  }

  /** The element is there, once it was needed. */
  get isMounted(): boolean {
    return this._isMounted;
  }

  /** It is the page that shows. */
  get isShown(): boolean {
    return this._isShown;
  }

  get exists(): boolean {
    return this._host.current.hasEndPage;
  }

  /** It moves the element itself: a turn doesn't wait for the screen to be built anew. */
  attach(element: HTMLElement | undefined): void {
    this._element = element;
    this._place();
  }

  /** How far it lies from its place, to the right when positive. */
  moveTo(x: number): void {
    if (x === this._x) return;
    this._x = x;
    this._place();
  }

  /** True when the reader can turn onto it. */
  prepare(): Promise<boolean> {
    if (!this.exists) return Promise.resolve(false);
    this._preparing ??= this._mount().finally(() => {
      this._preparing = undefined;
    });
    return this._preparing;
  }

  /** The reader has turned past the last page. */
  enter(): void {
    this._host.current.onReachEnd?.();
    this._show();
  }

  /** At once, back to the page that the engine still holds. */
  leave(): void {
    this._epoch++;
    if (!this._isShown) return;
    this._isShown = false;
    this.notifyListeners();
    this._host.current.onEndDetailChanged?.(false);
  }

  /** A look at it, which doesn't finish the book. False when the pages are not counted yet, or the reader moved. */
  async goTo(): Promise<boolean> {
    if (this._isShown) return true;
    const { bookPageTotal: total, pageMode } = this._engine;
    if (!this.exists || total === undefined || pageMode === 'scroll') return false;
    const epoch = ++this._epoch;
    const isCurrent = () => !this.disposed && this._epoch === epoch;
    if (!(await this._engine.goToBookPage(total)) || !isCurrent()) return false;
    if (!(await this.prepare()) || !isCurrent()) return false;
    if (this._engine.bookPageTotal !== total || this._engine.currentBookPage !== total) return false;
    this._show();
    return true;
  }

  override dispose(): void {
    this._epoch++;
    super.dispose();
  }

  private _show(): void {
    this._isShown = true;
    this.notifyListeners();
    this._host.current.onEndDetailChanged?.(true);
  }

  private _place(): void {
    if (this._element) this._element.style.translate = this._x === 0 ? '' : `${this._x}px`;
  }

  private async _mount(): Promise<boolean> {
    const { samePage } = this._turnPlace();
    const epoch = this._epoch;
    const isCurrent = () => !this.disposed && this._epoch === epoch && samePage();
    const details = this._loadDetails();
    if (!this._isMounted) {
      this._isMounted = true;
      this.notifyListeners();
      // The canvas is about to uncover it.
      await new Promise<void>((resolve) => this._screen.afterFrame(resolve));
    }
    await details;
    return isCurrent();
  }

  private async _loadDetails(): Promise<void> {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const load = async () => this._host.current.onPrepareEndDetail?.();
    await Promise.race([
      load().catch(logFailure('The end page lacks its details')),
      new Promise((resolve) => (timer = setTimeout(resolve, longestWait))),
    ]);
    clearTimeout(timer);
  }
}
