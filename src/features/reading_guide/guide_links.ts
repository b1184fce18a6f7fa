import type { GuideItem } from '../../data/reading_guide/guide_item.ts';
import type { GuideBrowseOptions } from './browse/guide_browse_state.ts';
import type { GuideScreenState } from './guide_screen_state.ts';

/** Where the guide's pages lead. They open each other in a circle, so they are handed this instead of importing. */
export interface GuideLinks {
  browse(from: GuideScreenState, options?: GuideBrowseOptions): void;
  open(from: GuideScreenState, item: GuideItem): void;
}
