import { clamp } from '../../../common/clamp.ts';
import type { EdgeInsets, Size } from '../../../common/geometry.ts';
import type { HitRect } from '../../../engine/reader/context/hit_message.ts';

const margin = 12;
const gap = 16;
const maxWidth = 380;
const leastAbove = 320;
const leastBelow = 160;

/** Where a card stands in the reading area. It hangs from `top` or stands on `bottom`, and grows away from that edge. */
export interface AnchorPlacement {
  readonly left: number;
  readonly width: number;
  readonly top?: number;
  readonly bottom?: number;
  readonly maxHeight: number;
}

export const AnchorPlacement = {
  /** Above the text if there is room, since the hand covers what lies below. No anchor: the upper middle. */
  compute(anchor: HitRect | undefined, area: Size, insets: EdgeInsets): AnchorPlacement {
    anchor ??= { x: area.width / 2, y: 0.3 * area.height, width: 0, height: 0 };
    const width = clamp(area.width - insets.left - insets.right - 2 * margin, 0, maxWidth);
    const leftmost = insets.left + margin;
    const rightmost = Math.max(area.width - insets.right - width - margin, leftmost);
    const left = clamp(anchor.x + anchor.width / 2 - width / 2, leftmost, rightmost);

    const topLimit = insets.top + margin;
    const bottomLimit = Math.max(topLimit, area.height - insets.bottom - margin);
    const over = clamp(anchor.y, topLimit, bottomLimit) - gap;
    const under = clamp(anchor.y + anchor.height, topLimit, bottomLimit) + gap;
    if (over - topLimit >= leastAbove) return { left, width, bottom: area.height - over, maxHeight: over - topLimit };
    if (bottomLimit - under >= leastBelow) return { left, width, top: under, maxHeight: bottomLimit - under };
    const maxHeight = Math.min(leastAbove, bottomLimit - topLimit);
    return { left, width, top: bottomLimit - maxHeight, maxHeight };
  },
};
