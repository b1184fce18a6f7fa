import { type Color, withAlpha } from '../../../common/color.ts';
import { type Offset, rect } from '../../../common/geometry.ts';
import type { Canvas } from '../../../skia/canvas.ts';
import type { CurlGeometry } from './curl_geometry.ts';

/** One face of bent paper as triangles between points. */
export interface CurlFace {
  /** x and y on the canvas. */
  readonly positions: number[];
  /** x and y in the image's pixels. */
  readonly textures: number[];
  /** How light the paper is there, from 0 to 255. */
  readonly greys: number[];
  /** Three points for each triangle. */
  readonly corners: number[];
}

export interface CurlSurface {
  readonly front: CurlFace;
  readonly back: CurlFace;
}

/** Says where a point of the flat page lies. */
type Place = (point: Offset) => Offset;

/** Cuts and bends the page. `onCanvas` takes points that are bent already. */
export function curlSurface(curl: CurlGeometry, onCanvas: Place, onFront: Place, onBack: Place): CurlSurface {
  const front: CurlFace = { positions: [], textures: [], greys: [], corners: [] };
  const back: CurlFace = { positions: [], textures: [], greys: [], corners: [] };
  for (const strip of curl.surfaceStrips) {
    const face = strip.front ? front : back;
    const first = face.greys.length;
    for (const point of strip.points) {
      const seen = onCanvas(curl.transform(point));
      const texture = strip.front ? onFront(point) : onBack(point);
      face.positions.push(seen.x, seen.y);
      face.textures.push(texture.x, texture.y);
      face.greys.push(Math.round(shade(curl, strip.front, point) * 255));
    }
    for (let i = first + 2; i < face.greys.length; i++) face.corners.push(first, i - 1, i);
  }
  return { front, back };
}

/** The paper darkens towards the top of the bend and is fully lit where it lies flat. */
function shade(curl: CurlGeometry, front: boolean, point: Offset): number {
  const distance = curl.signedDistance(point);
  if (distance <= 0 || distance >= Math.PI * curl.radius) return 1;
  const angle = distance / curl.radius;
  const top = Math.PI / 2;
  return front ? 1 - 0.2 * Math.sin(Math.min(angle, top)) : 0.8 + 0.2 * (1 - Math.sin(Math.max(angle, top)));
}

export function greyColor(grey: number, alpha = 255): Color {
  return ((alpha << 24) | (grey << 16) | (grey << 8) | grey) >>> 0;
}

/** The colours of a face, from how light each of its points is. */
export function faceColors(face: CurlFace, colorOf: (grey: number) => Color): Uint32Array {
  const colors = new Uint32Array(face.greys.length);
  for (let i = 0; i < colors.length; i++) colors[i] = colorOf(face.greys[i]!);
  return colors;
}

/** How much of a soft edge's darkness has come at each step across it, over six sigma. */
const softEdge = [0, 0.023, 0.159, 0.5, 0.841, 0.977, 1];

/**
 * Draws the shadow of the part that is turned over. It is that of the whole page seen in a mirror, faded out at the
 * bend: a soft rectangle costs the graphics processor next to nothing, a soft shape of any other kind whole frames.
 */
export function paintCurlShadow(canvas: Canvas, curl: CurlGeometry, strength: number): void {
  const { foldPoint, normal, radius, size } = curl;
  const at = (distance: number) => ({ x: foldPoint.x + normal.x * distance, y: foldPoint.y + normal.y * distance });
  // Sharp where the turned part lies down, wide while it is high above the page below.
  const blur = 4 + 10 * (1 - curl.travel);
  const bend = (Math.PI - 1) * radius;
  // A part narrower than its soft edges is lighter than they are.
  const width = curl.signedDistance(curl.corner) - bend;
  const darkest = strength * Math.tanh((1.1 * width) / blur);
  const stops = softEdge.map((share, i) => ({ at: i / 6, color: withAlpha(0xff000000, darkest * share) }));
  canvas.save();
  canvas.mirror(at((Math.PI * radius) / 2), normal);
  canvas.drawGradient(rect(0, 0, size.width, size.height), at(bend - 3 * blur), at(bend + 3 * blur), stops, blur);
  canvas.restore();
}
