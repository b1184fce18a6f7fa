import { marginHorizontal } from '../../settings/reader_options.ts';
import type { EngineContext } from '../context/engine_context.ts';
import type { SessionCalls } from '../context/session_calls.ts';
import type { Movement } from '../pages/movement.ts';
import type { Position } from '../place/position.ts';
import type { VisibleText } from '../text/visible_text.ts';
import { AutoPager, type AutoPageConfig } from './auto_pager.ts';

/** So near to a section's end the next one follows. */
const atEnd = 2;

/** Lets a pager read the open book: it turns pages, or scrolls whatever the page mode is. */
export class AutoPaging {
  private readonly _pager: AutoPager;

  constructor(
    private readonly _context: EngineContext,
    private readonly _position: Position,
    private readonly _movement: Movement,
    private readonly _text: VisibleText,
    private readonly _calls: SessionCalls,
  ) {
    const { autoPageGuide, autoPageProgress, geometry } = _context;
    this._pager = new AutoPager(
      {
        turnPage: () => _calls.turnPage(),
        pageLineRects: () => this._text.lineRects,
        showGuide: (guide) => (autoPageGuide.value = guide),
        viewportSize: () => geometry.value.viewportSize ?? { width: 0, height: 0 },
        horizontalMargin: () => marginHorizontal(geometry.value.settings.marginPreset),
        scrollBy: (pixels) => this._movement.scrollBy(pixels),
        atSectionEnd: () => {
          const end = this._position.scrollEnd;
          return end !== undefined && this._position.scrollOffset >= end - atEnd;
        },
        nextSection: () => this._movement.moveSection(1),
      },
      {
        onProgress: (progress) => (autoPageProgress.value = progress),
        onStopped: () => this._stopped(),
      },
    );
  }

  get pager(): AutoPager {
    return this._pager;
  }

  /** Starts a run, or changes the one under way. */
  run(config: AutoPageConfig, isHeld: boolean): void {
    this._calls.scrollByItself(config.direction === 'vertical');
    this._pager.update(config, this._context.geometry.value.flowing);
    this.hold(isHeld);
    this._context.pagesChanged();
  }

  /** Pauses while something covers the page. */
  hold(isHeld: boolean): void {
    if (isHeld) this._pager.pause();
    else this._pager.resume();
  }

  /** For lines that have moved, and for another size of the view. */
  pagesMoved(): void {
    const { config, running } = this._pager;
    if (config && running) this._pager.update(config, this._context.geometry.value.flowing);
  }

  dispose(): void {
    this._pager.dispose();
    this._context.autoPageGuide.value = undefined;
    this._context.autoPageProgress.value = 0;
  }

  private _stopped(): void {
    this._calls.scrollByItself(false);
    this._context.pagesChanged();
    this._context.events.emit({ kind: 'autoPageStopped' });
  }
}
