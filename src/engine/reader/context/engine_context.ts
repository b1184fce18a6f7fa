import { ValueNotifier } from '../../../common/change_notifier.ts';
import type { Rect } from '../../../common/geometry.ts';
import { LayoutScheduler } from '../../layout/layout_scheduler.ts';
import { HighlightLayer } from '../../paint/highlight_layer.ts';
import type { TextSegmenter } from '../../text/text_segmenter.ts';
import type { LocationsCacheStore } from '../caches/locations_cache.ts';
import type { WholeBookPagesCache } from '../caches/whole_book_pages_cache.ts';
import { Appearance } from './appearance.ts';
import { Broadcast } from './broadcast.ts';
import type { EngineEvent } from './engine_events.ts';
import { Generations } from './generations.ts';
import type { Location } from './location.ts';
import { PageGeometry } from './page_geometry.ts';

/** What outlives a single book. The duties of an open book share it. */
export class EngineContext {
  readonly generations = new Generations();
  readonly geometry = new ValueNotifier(new PageGeometry());
  readonly scheduler = new LayoutScheduler();
  readonly highlights = new HighlightLayer();
  readonly events = new Broadcast<EngineEvent>();
  readonly relocates = new Broadcast<Location>();
  /** True once the opened book's first page shows. */
  readonly ready = new ValueNotifier(false);
  /** Rises whenever the views have something else to paint. */
  readonly pageVersion = new ValueNotifier(0);
  /** Where the auto pager's guide lies; undefined while there is none. */
  readonly autoPageGuide = new ValueNotifier<Rect | undefined>(undefined);
  /** From 0 to 1. */
  readonly autoPageProgress = new ValueNotifier(0);
  readonly appearance: Appearance;
  /** Pages that the views add after the book's last one. */
  trailingPageCount = 0;

  constructor(
    readonly segmenter: TextSegmenter,
    readonly locationsCache: LocationsCacheStore,
    readonly pagesCache: WholeBookPagesCache,
    onBackgroundLoaded: () => void,
  ) {
    this.appearance = new Appearance(onBackgroundLoaded);
  }

  pagesChanged(): void {
    this.pageVersion.value++;
  }

  dispose(): void {
    this.events.close();
    this.relocates.close();
    this.highlights.dispose();
    this.ready.dispose();
    this.pageVersion.dispose();
    this.autoPageGuide.dispose();
    this.autoPageProgress.dispose();
  }
}
