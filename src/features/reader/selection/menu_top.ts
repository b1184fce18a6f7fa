import { clamp } from '../../../common/clamp.ts';
import type { Rect } from '../../../common/geometry.ts';

const menuRoom = 76;
const handleRoom = 28;
const margin = 6;

/** Above the selection where the menu fits there, else below its handles; always between `top` and `bottom`. */
export function menuTop(rects: readonly Rect[], top: number, bottom: number): number {
  const highest = top + margin;
  const above = rects[0]!.top - menuRoom;
  const wanted = above > highest ? above : rects.at(-1)!.bottom + handleRoom;
  return clamp(wanted, highest, Math.max(highest, bottom - menuRoom));
}
