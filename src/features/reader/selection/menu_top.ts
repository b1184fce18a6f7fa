import { clamp } from '../../../common/clamp.ts';
import { boundingRect, type Rect } from '../../../common/geometry.ts';

const menuRoom = 76;
const handleRoom = 28;
const margin = 6;

/**
 * Where the menu leaves both handles to the finger, always between `top` and `bottom`: above or below the selection,
 * else over its text. The handles hang from the first and the last line; on a spread the last one may be the higher one.
 */
export function menuTop(lines: readonly Rect[], top: number, bottom: number): number {
  const [highest, lowest] = [top + margin, bottom - menuRoom];
  const whole = boundingRect(lines)!;
  const ends = [lines[0]!, lines.at(-1)!];
  const [upper, lower] = ends.toSorted((a, b) => a.bottom - b.bottom) as [Rect, Rect];
  const below = whole.bottom + handleRoom;
  const places = [whole.top - menuRoom, below, lower.top - menuRoom, upper.top - menuRoom, lower.bottom + handleRoom];
  const isFree = (place: number) =>
    place > highest &&
    place <= lowest &&
    ends.every((line) => place <= line.top - menuRoom || place >= line.bottom + handleRoom);
  return places.find(isFree) ?? clamp(below, highest, Math.max(highest, lowest));
}
