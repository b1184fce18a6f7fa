import { describeError } from '../../../common/debug_log.ts';
import type { ReadingPlace } from '../../cfi/reading_place.ts';
import type { EngineContext } from '../context/engine_context.ts';
import type { OpenBook } from '../context/open_book.ts';
import type { PageGeometry } from '../context/page_geometry.ts';
import type { SessionCalls } from '../context/session_calls.ts';
import type { Position } from '../place/position.ts';
import type { Sections } from '../place/sections.ts';
import type { Navigation } from './navigation.ts';
import type { PagePictures } from './page_pictures.ts';

/** Shows the reader's place in another geometry, for which the book may have to be laid out anew. */
export class Relayout {
  private _isRunning = false;
  private _finished: Promise<void> = Promise.resolve();

  constructor(
    private readonly _context: EngineContext,
    private readonly _book: OpenBook,
    private readonly _sections: Sections,
    private readonly _position: Position,
    private readonly _pictures: PagePictures,
    private readonly _navigation: Navigation,
    private readonly _calls: SessionCalls,
  ) {}

  get isRunning(): boolean {
    return this._isRunning;
  }

  /** When the page that the reader was on shows again. */
  get finished(): Promise<void> {
    return this._finished;
  }

  /** Takes over the new geometry. True when a new layout is on its way. */
  change(next: PageGeometry): boolean {
    const { geometry, ready } = this._context;
    const before = geometry.value;
    // What shows now can only be told in the old geometry.
    const place = ready.value ? this._position.place : undefined;
    geometry.value = next;
    if (!ready.value) return false;
    if (!this._isSamePages(before, next)) {
      this._finished = this._run(place);
      return true;
    }
    if (place && before.flowing !== next.flowing && !this._isRunning) {
      this._isRunning = true;
      this._position.showPlace(this._position.section, place, { keep: true });
      this._calls.arrived();
    }
    return false;
  }

  /** A place shows, be it another one that the reader went to meanwhile. False when none was waited for. */
  end(): boolean {
    const wasRunning = this._isRunning;
    this._isRunning = false;
    return wasRunning;
  }

  private _isSamePages(before: PageGeometry, next: PageGeometry): boolean {
    const { info } = this._book;
    return (
      before.specFor(info).signature === next.specFor(info).signature &&
      before.devicePixelRatio === next.devicePixelRatio &&
      before.layout.leftInset === next.layout.leftInset
    );
  }

  private async _run(place: ReadingPlace = { leaf: 0, offset: 0 }): Promise<void> {
    const { generations, highlights, events, autoPageGuide } = this._context;
    generations.layoutStarted();
    const sameLayout = generations.sameLayout();
    const { section } = this._position;
    this._isRunning = true;
    this._position.keep(place);
    highlights.clearAll();
    autoPageGuide.value = undefined;
    // Page numbers belong to a layout.
    events.emit({ kind: 'tocPages', pages: undefined });
    this._pictures.clear();
    this._sections.hold([]);
    this._book.layouts.invalidateAll();
    this._context.pagesChanged();
    try {
      const show = await this._navigation.layOutPlace(section, place, { keep: true });
      if (!sameLayout() || !this._isRunning) return;
      show();
      this._calls.arrived();
    } catch (error) {
      if (!sameLayout()) return;
      this._isRunning = false;
      events.emit({ kind: 'error', message: `排版失败：${describeError(error)}` });
    }
  }
}
