import { clamp } from '../../../common/clamp.ts';
import type { Offset, Size } from '../../../common/geometry.ts';

/** How far the lifted corner may stray from the finger's height, as a share of the distance between them. */
const cornerSlope = 0.45;
/** Slices of the bent part; enough for its edge to look round. */
const slices = 48;
const coincident = 1e-7;

/** A piece of the flat page between two lines parallel to the fold. */
export interface SurfaceStrip {
  /** Whether the reader sees the face that lay on top. */
  readonly front: boolean;
  /** In the flat page's coordinates. */
  readonly points: readonly Offset[];
}

interface Fold {
  readonly backward: boolean;
  readonly size: Size;
  readonly corner: Offset;
  readonly finger: Offset;
  readonly radius: number;
  readonly travel: number;
}

/** The paper bends tighter the further it is turned. */
export function curlRadius(width: number, travel: number): number {
  return clamp(0.13 * width * (1 - travel) + 0.03 * width, 0.03 * width, 0.16 * width);
}

/**
 * A page bent about a cylinder, seen straight from above.
 *
 * The page's lifted corner is carried to the finger; the cylinder touches the flat part along the fold line, which is
 * perpendicular to the way from finger to corner. For a single page the coordinates are those of the view; for the leaf
 * of a spread x counts from the spine outwards.
 */
export class CurlGeometry {
  readonly size: Size;
  /** The lifted corner, always on the outer edge, though not always on the page. */
  readonly corner: Offset;
  readonly finger: Offset;
  /** Unit vector from finger to corner. */
  readonly normal: Offset;
  readonly foldPoint: Offset;
  /** How far the page is turned away, from 0 to 1. */
  readonly travel: number;
  readonly radius: number;
  /** Finger and corner coincide: the page lies flat. */
  readonly degenerate: boolean;
  /** The page is brought back instead of being turned away. */
  readonly backward: boolean;

  private constructor({ backward, size, corner, finger, radius, travel }: Fold) {
    const x = corner.x - finger.x;
    const y = corner.y - finger.y;
    const distance = Math.hypot(x, y);
    const reach = (distance + Math.PI * radius) / 2;
    this.size = size;
    this.corner = corner;
    this.finger = finger;
    this.travel = travel;
    this.radius = radius;
    this.backward = backward;
    this.degenerate = distance < coincident;
    this.normal = this.degenerate ? { x: 1, y: 0 } : { x: x / distance, y: y / distance };
    this.foldPoint = { x: corner.x - this.normal.x * reach, y: corner.y - this.normal.y * reach };
  }

  static fromCornerFinger(backward: boolean, corner: Offset, finger: Offset, size: Size): CurlGeometry {
    const travel = clamp((corner.x - finger.x) / (2 * size.width), 0, 1);
    const distance = Math.hypot(corner.x - finger.x, corner.y - finger.y);
    const radius = Math.min(curlRadius(size.width, travel), distance / Math.PI);
    return new CurlGeometry({ backward, size, corner, finger, radius, travel });
  }

  /** A single page under a finger that went down at `start`. */
  static drag(finger: Offset, size: Size, start: Offset): CurlGeometry {
    if (finger.x >= size.width) {
      const corner = { x: size.width, y: clamp(finger.y, 0, size.height) };
      return CurlGeometry.fromCornerFinger(false, corner, corner, size);
    }
    const stray = cornerSlope * (size.width - finger.x);
    const corner = { x: size.width, y: clamp(start.y, finger.y - stray, finger.y + stray) };
    return CurlGeometry.fromCornerFinger(false, corner, finger, size);
  }

  /** A leaf of a spread, which stays bound along the whole spine. */
  static spreadDrag(grip: Offset, size: Size, startY: number): CurlGeometry {
    const { width, height } = size;
    const finger = { x: clamp(grip.x, -width, width), y: clamp(grip.y, 0, height) };
    const pulled = width - finger.x;
    const travel = pulled / (2 * width);
    const widest = curlRadius(width, travel);

    // The longest half circumference that leaves both ends of the spine on the flat side of the fold.
    const roomFor = (cornerY: number): number => {
      const length = Math.hypot(pulled, cornerY - finger.y);
      if (length < coincident) return 0;
      const x = pulled / length;
      const y = (cornerY - finger.y) / length;
      return 2 * (width * x - Math.max(-cornerY * y, (height - cornerY) * y)) - length;
    };

    const stray = cornerSlope * pulled;
    let cornerY = clamp(clamp(startY, finger.y - stray, finger.y + stray), 0, height);
    const needed = (Math.PI / 2) * Math.min(widest, Math.min(pulled, 2 * width - pulled) / Math.PI);
    if (roomFor(cornerY) < needed) {
      const slant = cornerY - finger.y;
      let low = 0;
      let high = 1;
      for (let step = 0; step < 24; step++) {
        const middle = (low + high) / 2;
        if (roomFor(finger.y + slant * middle) >= needed) low = middle;
        else high = middle;
      }
      cornerY = finger.y + slant * low;
    }

    const corner = { x: width, y: cornerY };
    const length = Math.hypot(pulled, cornerY - finger.y);
    const radius = Math.max(0, Math.min(widest, Math.min(length, roomFor(cornerY)) / Math.PI));
    return new CurlGeometry({ backward: false, size, corner, finger, radius, travel });
  }

  /** Where an animation carries the finger. */
  static animTarget(backward: boolean, commits: boolean, corner: Offset, width: number): Offset {
    return backward === commits ? corner : { x: -width, y: corner.y };
  }

  /** How much of the turn is done. */
  get progress(): number {
    return this.backward ? clamp(1 - this.travel, 0, 1) : this.travel;
  }

  /** Distance of a point of the flat page from the fold line; what lies on the positive side is lifted. */
  signedDistance(point: Offset): number {
    return (point.x - this.foldPoint.x) * this.normal.x + (point.y - this.foldPoint.y) * this.normal.y;
  }

  /** Where a point of the flat page is seen. */
  transform(point: Offset): Offset {
    if (this.degenerate) return point;
    const distance = this.signedDistance(point);
    if (distance <= 0) return point;
    const half = Math.PI * this.radius;
    const seen = distance < half ? this.radius * Math.sin(distance / this.radius) : half - distance;
    return {
      x: point.x + this.normal.x * (seen - distance),
      y: point.y + this.normal.y * (seen - distance),
    };
  }

  /** The page cut into the flat part, slices of the bent part and the part that lies turned over, in this order. */
  get surfaceStrips(): readonly SurfaceStrip[] {
    const { width, height } = this.size;
    const page = [
      { x: 0, y: 0 },
      { x: width, y: 0 },
      { x: width, y: height },
      { x: 0, y: height },
    ];
    if (this.degenerate) return [{ front: true, points: page }];

    const distances = page.map((point) => this.signedDistance(point));
    const nearest = Math.min(...distances);
    const farthest = Math.max(...distances);
    const half = Math.PI * this.radius;
    const strips: SurfaceStrip[] = [];
    let rest: readonly Offset[] = page;
    let from = nearest;
    const cut = (to: number) => {
      const points = this._clipDistance(rest, false, to);
      if (points.length > 2) strips.push({ front: (from + to) / 2 < half / 2, points });
      rest = this._clipDistance(rest, true, to);
      from = to;
    };
    for (let slice = 0; slice <= slices; slice++) {
      const distance = (half * slice) / slices;
      if (distance > from && distance < farthest) cut(distance);
    }
    cut(farthest);
    return strips;
  }

  /** The part of a polygon beyond a line parallel to the fold, or the part before it. */
  private _clipDistance(polygon: readonly Offset[], keepFar: boolean, distance: number): readonly Offset[] {
    const kept: Offset[] = [];
    let previous = polygon.at(-1);
    if (!previous) return polygon;
    let previousSide = this.signedDistance(previous) - distance;
    for (const point of polygon) {
      const side = this.signedDistance(point) - distance;
      const inside = keepFar ? side >= 0 : side <= 0;
      const wasInside = keepFar ? previousSide >= 0 : previousSide <= 0;
      if (inside !== wasInside) {
        const share = previousSide / (previousSide - side);
        kept.push({
          x: previous.x + (point.x - previous.x) * share,
          y: previous.y + (point.y - previous.y) * share,
        });
      }
      if (inside) kept.push(point);
      previous = point;
      previousSide = side;
    }
    return kept;
  }
}
