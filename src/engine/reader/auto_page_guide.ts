import { rect, type Rect, rectWidth } from '../../common/geometry.ts';

/** Tops that differ by less belong to one line. */
const sameLine = 4;
const narrowestGuide = 48;

/** Joins the pieces of each line into one rectangle, from top to bottom. */
export function groupLineRects(rects: readonly Rect[]): Rect[] {
  const lines: Rect[] = [];
  for (const piece of rects.toSorted((a, b) => a.top - b.top || a.left - b.left)) {
    const last = lines.at(-1);
    if (last && piece.top - last.top <= sameLine) lines[lines.length - 1] = boundingRect([last, piece])!;
    else lines.push(piece);
  }
  return lines;
}

/** The guide over one line of text. */
export function autoPageGuideRectForLine(line: Rect): Rect {
  return rect(line.left, line.top - 2, Math.max(rectWidth(line), narrowestGuide), line.bottom - line.top + 4);
}

/** The guide across a text that scrolls; undefined where there is no room for one. */
export function scrollGuideRect(width: number, height: number, margin: number): Rect | undefined {
  if (width < 32 || height < 32) return undefined;
  return rect(margin, 0.32 * height, Math.max(width - 2 * margin, narrowestGuide), 6);
}

/** The smallest rectangle that covers them all; undefined for none. */
export function boundingRect(rects: readonly Rect[]): Rect | undefined {
  if (rects.length === 0) return undefined;
  return {
    left: Math.min(...rects.map((r) => r.left)),
    top: Math.min(...rects.map((r) => r.top)),
    right: Math.max(...rects.map((r) => r.right)),
    bottom: Math.max(...rects.map((r) => r.bottom)),
  };
}
