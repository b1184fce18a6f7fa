import type { Canvas as SkiaCanvas, Paint } from 'canvaskit-wasm';
import type { Color } from '../common/color.ts';
import type { Offset, Rect } from '../common/geometry.ts';
import type { Paragraph } from './paragraph.ts';
import type { Picture } from './picture.ts';
import type { RasterImage } from './raster_image.ts';
import { skia, skiaColor, withPaint } from './skia.ts';

export interface GradientStop {
  /** From 0 to 1. */
  readonly at: number;
  readonly color: Color;
}

/** Triangles between points. Colours are multiplied with the image, or stand alone without one. */
export interface Mesh {
  /** x and y of every point. */
  readonly positions: readonly number[];
  /** x and y in the image's pixels for every point. */
  readonly textures?: readonly number[];
  /** One colour for every point. */
  readonly colors: Uint32Array;
  /** The three points of every triangle, by their place in the lists above. */
  readonly corners: readonly number[];
}

/** Low takes the nearest four pixels; medium also averages where the image gets smaller. */
export type ImageQuality = 'low' | 'medium';

/** Draws onto a picture being recorded or a surface. Only valid inside the call that hands it out. */
export class Canvas {
  private readonly _canvas: SkiaCanvas;

  constructor(canvas: SkiaCanvas) {
    this._canvas = canvas;
  }

  save(): void {
    this._canvas.save();
  }

  restore(): void {
    this._canvas.restore();
  }

  translate(dx: number, dy: number): void {
    this._canvas.translate(dx, dy);
  }

  scale(sx: number, sy: number = sx): void {
    this._canvas.scale(sx, sy);
  }

  /** Draws everything that follows as in a mirror that stands on the line through `point`, across `normal`. */
  mirror(point: Offset, normal: Offset): void {
    const { x, y } = normal;
    const away = 2 * (point.x * x + point.y * y);
    this._canvas.concat([1 - 2 * x * x, -2 * x * y, x * away, -2 * x * y, 1 - 2 * y * y, y * away, 0, 0, 1]);
  }

  clipRect(rect: Rect): void {
    this._canvas.clipRect(ltrb(rect), skia().ClipOp.Intersect, true);
  }

  /** Fills all that the clip leaves open. */
  fill(color: Color): void {
    this._canvas.drawColor(skiaColor(color));
  }

  /** Makes all that the clip leaves open see-through again. */
  clear(): void {
    this._canvas.clear(skia().TRANSPARENT);
  }

  drawRect(rect: Rect, color: Color): void {
    withPaint(color, (paint) => this._canvas.drawRect(ltrb(rect), paint));
  }

  /** Tints what is there without covering it: "multiply" leaves what is dark as it is, "screen" what is light. */
  tintRect(rect: Rect, color: Color, blend: 'multiply' | 'screen'): void {
    const { Multiply, Screen } = skia().BlendMode;
    withPaint(color, (paint) => {
      paint.setBlendMode(blend === 'multiply' ? Multiply : Screen);
      this._canvas.drawRect(ltrb(rect), paint);
    });
  }

  drawRoundRect(rect: Rect, radius: number, color: Color): void {
    withPaint(color, (paint) => this._canvas.drawRRect(skia().RRectXY(ltrb(rect), radius, radius), paint));
  }

  strokeRect(rect: Rect, color: Color, width: number): void {
    withPaint(color, (paint) => {
      asStroke(paint, width);
      this._canvas.drawRect(ltrb(rect), paint);
    });
  }

  /** Separate straight lines with square ends: x and y of start and end of each. */
  drawLines(points: readonly number[], color: Color, width: number): void {
    if (points.length === 0) return;
    withPaint(color, (paint) => {
      asStroke(paint, width);
      this._canvas.drawPoints(skia().PointMode.Lines, points as number[], paint);
    });
  }

  /** Filled circles of one size: x and y of each centre. */
  drawDots(centres: readonly number[], radius: number, color: Color): void {
    if (centres.length === 0) return;
    withPaint(color, (paint) => {
      asStroke(paint, radius * 2);
      paint.setStrokeCap(skia().StrokeCap.Round);
      this._canvas.drawPoints(skia().PointMode.Points, centres as number[], paint);
    });
  }

  /**
   * Fills the rectangle with a run of colours from one point to the other.
   * Its edges are soft when `blur` (sigma, in canvas units) is given.
   */
  drawGradient(rect: Rect, from: Offset, to: Offset, stops: readonly GradientStop[], blur = 0): void {
    const ck = skia();
    const colors = stops.map((stop) => skiaColor(stop.color));
    const places = stops.map((stop) => stop.at);
    const shader = ck.Shader.MakeLinearGradient([from.x, from.y], [to.x, to.y], colors, places, ck.TileMode.Clamp);
    const filter = blur > 0 ? ck.MaskFilter.MakeBlur(ck.BlurStyle.Normal, blur, true) : undefined;
    withPaint(0xff000000, (paint) => {
      paint.setShader(shader);
      if (filter) paint.setMaskFilter(filter);
      this._canvas.drawRect(ltrb(rect), paint);
    });
    filter?.delete();
    shader.delete();
  }

  /** Draws the image, or the part of it in `source` (in its pixels), scaled into `target`. */
  drawImage(image: RasterImage, target: Rect, quality: ImageQuality = 'medium', source?: Rect): void {
    const ck = skia();
    const from = source ? ltrb(source) : ck.XYWHRect(0, 0, image.width, image.height);
    const mipmap = quality === 'low' ? ck.MipmapMode.None : ck.MipmapMode.Linear;
    this._canvas.drawImageRectOptions(image.handle, from, ltrb(target), ck.FilterMode.Linear, mipmap);
  }

  drawPicture(picture: Picture): void {
    this._canvas.drawPicture(picture.handle);
  }

  drawParagraph(paragraph: Paragraph, x: number, y: number): void {
    this._canvas.drawParagraph(paragraph.handle, x, y);
  }

  drawMesh(mesh: Mesh, image?: RasterImage): void {
    if (mesh.positions.length === 0) return;
    const ck = skia();
    const vertices = ck.MakeVertices(
      ck.VertexMode.Triangles,
      mesh.positions as number[],
      (mesh.textures as number[] | undefined) ?? null,
      mesh.colors,
      mesh.corners as number[],
    );
    const shader = image?.handle.makeShaderOptions(
      ck.TileMode.Clamp,
      ck.TileMode.Clamp,
      ck.FilterMode.Linear,
      ck.MipmapMode.None,
    );
    withPaint(0xffffffff, (paint) => {
      if (shader) paint.setShader(shader);
      this._canvas.drawVertices(vertices, ck.BlendMode.Modulate, paint);
    });
    shader?.delete();
    vertices.delete();
  }
}

function ltrb(rect: Rect): Float32Array {
  return Float32Array.of(rect.left, rect.top, rect.right, rect.bottom);
}

function asStroke(paint: Paint, width: number): void {
  paint.setStyle(skia().PaintStyle.Stroke);
  paint.setStrokeWidth(width);
}
