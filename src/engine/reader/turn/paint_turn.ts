/*
 * Chooses the painter for the present frame from the state of the controller and changes nothing
 * in that state. A curl geometry decides first, whatever the mode; without one, a cover turn gets
 * its own painter, and the rest, a page that only gives a little included, is drawn as a slide.
 */
import type { Color } from '../../../common/color.ts';
import type { Size } from '../../../common/geometry.ts';
import type { Canvas } from '../../../skia/canvas.ts';
import type { RasterImage } from '../../../skia/raster_image.ts';
import { CoverTurnPainter } from './cover_turn.ts';
import { CurlTurnPainter } from './curl_turn.ts';
import type { FlatPage } from './flat_page.ts';
import { SlideTurnPainter } from './slide_turn.ts';
import { SpreadCurlTurnPainter } from './spread_curl_turn.ts';
import type { TurnController } from './turn_controller.ts';

/** What a turn shows of one page, or of one spread. */
export interface TurnPage {
  readonly picture: FlatPage;
  /** Only asked for when the page bends. */
  readonly image: RasterImage | undefined;
}

/** Draws the present frame of a turn from one page to another, in the controller's own style. */
export function paintTurn(
  canvas: Canvas,
  turn: TurnController,
  current: TurnPage,
  target: TurnPage,
  size: Size,
  paperColor: Color,
): void {
  const curl = turn.curlGeometry;
  // True for next when reading left to right and for prev when reading right to left: the two
  // turns in which paper moves to the left.
  const isForward = (turn.direction === 'prev') === turn.rtl;
  if (curl && turn.spreadCurl) {
    new SpreadCurlTurnPainter(
      curl,
      {
        currentPicture: current.picture,
        targetPicture: target.picture,
        currentImage: current.image,
        targetImage: target.image,
      },
      turn.spineX,
      isForward,
      paperColor,
    ).paint(canvas, size);
  } else if (curl) {
    // Forward, the current page bends off the target; otherwise the target bends back onto the
    // current page, so the sheet and the page under it change places.
    const [sheet, under] = isForward ? [current, target] : [target, current];
    new CurlTurnPainter(curl, sheet.image, under.picture, paperColor).paint(canvas);
  } else if (turn.mode === 'cover' && !turn.rubberBand) {
    const { direction = 'next', progress, rtl } = turn;
    new CoverTurnPainter(current.picture, target.picture, direction, progress, size, paperColor, rtl).paint(canvas);
  } else {
    new SlideTurnPainter(current.picture, target.picture, turn.dx, size, paperColor).paint(canvas);
  }
}
