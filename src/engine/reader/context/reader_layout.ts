import { type EdgeInsets, type Size } from '../../../common/geometry.ts';
import { horizontalForPage, marginVertical } from '../../settings/reader_options.ts';
import type { ReaderSettings } from '../../settings/reader_settings.ts';

const spreadGap = 24;
/** Narrower or lower than this, two pages would only hold scraps of text. */
const leastText = 320;
/** In font sizes: about eight words. */
const leastLine = 18;
/** From this width on, "auto" shows two pages where they fit. */
const wideView = 1000;

/** One page at a time or two side by side, and how large a page is. */
export interface ReaderLayout {
  readonly spread: boolean;
  readonly pageSize: Size;
  /** Where a spread's left page begins; 0 for a single page. */
  readonly leftInset: number;
  /** Between the pages of a spread; 0 for a single page. */
  readonly gap: number;
}

export const ReaderLayout = {
  /** A text that flows has one column, whatever the settings say. */
  resolve(settings: ReaderSettings, view: Size, flowing: boolean, insets: EdgeInsets): ReaderLayout {
    const usable = Math.max(1, view.width - insets.left - insets.right);
    const page = { width: (usable - spreadGap) / 2, height: view.height };
    const wanted = settings.layoutMode === 'spread' || (settings.layoutMode === 'auto' && usable >= wideView);
    return wanted && !flowing && holdsText(settings, page, insets)
      ? { spread: true, pageSize: page, leftInset: insets.left, gap: spreadGap }
      : { spread: false, pageSize: view, leftInset: 0, gap: 0 };
  },
};

function holdsText({ marginPreset, fontSize }: ReaderSettings, page: Size, insets: EdgeInsets): boolean {
  const height = page.height - insets.top - insets.bottom;
  const margin = horizontalForPage(marginPreset, { width: page.width, height: Math.max(1, height) });
  return (
    page.width - 2 * margin >= Math.max(leastText, leastLine * fontSize) &&
    height - 2 * marginVertical(marginPreset) >= leastText
  );
}
