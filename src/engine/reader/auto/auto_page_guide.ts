import { rect, type Rect, rectWidth } from '../../../common/geometry.ts';

const narrowestGuide = 48;

/** The guide over one line of text. */
export function autoPageGuideRectForLine(line: Rect): Rect {
  return rect(line.left, line.top - 2, Math.max(rectWidth(line), narrowestGuide), line.bottom - line.top + 4);
}

/** The guide across a text that scrolls; undefined where there is no room for one. */
export function scrollGuideRect(width: number, height: number, margin: number): Rect | undefined {
  if (width < 32 || height < 32) return undefined;
  return rect(margin, 0.32 * height, Math.max(width - 2 * margin, narrowestGuide), 6);
}
