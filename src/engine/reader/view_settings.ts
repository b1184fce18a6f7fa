import type { EdgeInsets, Size } from '../../common/geometry.ts';
import type { ReaderSettings } from '../settings/reader_settings.ts';
import type { EngineContext } from './context/engine_context.ts';
import type { PageGeometry } from './context/page_geometry.ts';
import type { ReadingSession } from './reading_session.ts';

/** Takes over what the reader chose and where the pages show, and does no more than each change needs. */
export class ViewSettings {
  constructor(
    private readonly _context: EngineContext,
    private readonly _session: () => ReadingSession | undefined,
  ) {}

  apply(settings: ReaderSettings): void {
    const { appearance, geometry } = this._context;
    const { settings: before, flowing, devicePixelRatio } = geometry.value;
    const looksDifferent = appearance.update(settings, devicePixelRatio);
    const isLaidOutAnew = this._change({ settings });
    const session = this._session();
    if (!session || isLaidOutAnew) return;

    const hasOtherMode = before.pageMode !== settings.pageMode;
    if (before.themeColor !== settings.themeColor) session.book.layouts.rebuildParagraphsForPaint();
    if (looksDifferent || hasOtherMode) this._endTurns();
    if (looksDifferent) session.repaint();
    // Where pages became a flow, or the other way round, the place was told already.
    if (!hasOtherMode || flowing !== geometry.value.flowing) return;
    session.reporter.report();
    this._context.pagesChanged();
  }

  setSafeInsets(safeInsets: EdgeInsets): void {
    const { top, bottom, left, right } = this._context.geometry.value.safeInsets;
    const isSame =
      top === safeInsets.top && bottom === safeInsets.bottom && left === safeInsets.left && right === safeInsets.right;
    if (!isSame) this._change({ safeInsets });
  }

  attachViewport(viewportSize: Size, devicePixelRatio: number): void {
    const { viewportSize: known, devicePixelRatio: ratio, settings } = this._context.geometry.value;
    const isSame =
      known?.width === viewportSize.width && known.height === viewportSize.height && ratio === devicePixelRatio;
    if (isSame) return;
    this._context.appearance.update(settings, devicePixelRatio);
    this._change({ viewportSize, devicePixelRatio });
    this._session()?.autoPaging.pagesMoved();
  }

  /** The picture under the pages has arrived. */
  backgroundLoaded(): void {
    const session = this._session();
    if (!session) return;
    session.book.layouts.paintSpec = this._context.appearance.paintSpec;
    this._endTurns();
    session.repaint();
  }

  /** The pages that a turn shows are gone. */
  private _endTurns(): void {
    if (this._context.ready.value) this._context.generations.turnsEnded();
  }

  /** True when a new layout is on its way. */
  private _change(changes: Partial<PageGeometry>): boolean {
    const { geometry, appearance } = this._context;
    const next = geometry.value.copyWith(changes);
    const session = this._session();
    if (session) {
      session.book.layouts.paintSpec = appearance.paintSpec;
      return session.relayout.change(next);
    }
    geometry.value = next;
    return false;
  }
}
