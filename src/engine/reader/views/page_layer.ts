import { rect, type Size } from '../../../common/geometry.ts';
import type { Canvas } from '../../../skia/canvas.ts';
import type { RasterImage } from '../../../skia/raster_image.ts';
import { PageRaster } from '../../paint/page_raster.ts';
import type { PageAddress } from '../place/position.ts';
import type { ReaderEngine } from '../reader_engine.ts';
import { CurlGeometry } from '../turn/curl_geometry.ts';
import { CurlTurnPainter } from '../turn/curl_turn.ts';
import { paintTurn, type TurnPage } from '../turn/paint_turn.ts';
import type { TurnController, TurnDirection } from '../turn/turn_controller.ts';
import type { EndPage } from './end_page.ts';
import type { PageScreen } from './page_screen.ts';
import { paintHit, paintMarks } from './paint_marks.ts';

const endPageOpening: TurnPage = { picture: 'opening', image: undefined };
const directions: readonly TurnDirection[] = ['next', 'prev'];

/** Draws the page that shows, or the turn between two. Keeps the pixels of the pages that may bend next. */
export class PageLayer {
  private readonly _raster: PageRaster;
  private _hasPractised = false;
  private _hasPractisedHit = false;
  private _stopPreparing: (() => void) | undefined;

  constructor(
    private readonly _engine: ReaderEngine,
    private readonly _turn: TurnController,
    private readonly _endPage: EndPage,
    private readonly _screen: PageScreen,
    private readonly _viewport: () => Size,
  ) {
    this._raster = new PageRaster((width, height, draw) => _screen.rasterise(width, height, draw));
  }

  paint(canvas: Canvas): void {
    const { direction, phase } = this._turn;
    if (phase !== 'idle' && direction) {
      this._paintTurn(canvas, direction);
      return;
    }
    this._endPage.moveTo(0);
    if (this._endPage.isShown) {
      canvas.clear();
      return;
    }
    canvas.fill(this._engine.paintSpec.pageColor);
    const { currentPicture } = this._engine;
    if (currentPicture) canvas.drawPicture(currentPicture);
    paintMarks(canvas, this._engine);
  }

  /** Has the pixels ready that the next turn can bend, one page after each frame so that none comes late. */
  prepare(): void {
    this._stopPreparing?.();
    this._practiseHit();
    if (
      this._engine.pageMode !== 'simulation' ||
      this._engine.isFlowing ||
      !this._engine.currentPicture ||
      !this._screen.isGpu
    )
      return;
    const waiting = [this._address, ...directions.map((direction) => this._engine.neighborPage(direction))];
    const step = () => {
      if (this._turn.phase !== 'idle') return;
      const { image } = this._pageAt(waiting.shift());
      if (image) this._practise(image);
      if (waiting.length > 0) this._stopPreparing = this._screen.afterFrame(step);
    };
    this._stopPreparing = this._screen.afterFrame(step);
  }

  /** The graphics processor takes long over what it draws for the first time: the first page to bend would stick. */
  private _practise(image: RasterImage): void {
    if (this._hasPractised) return;
    this._hasPractised = true;
    const { width, height } = this._viewport();
    const finger = { x: width / 3, y: height / 3 };
    const curl = CurlGeometry.drag(finger, { width, height }, { x: width, y: height / 2 });
    const painter = new CurlTurnPainter(curl, image, this._engine.currentPicture, this._engine.paintSpec.pageColor);
    this._screen.practise((canvas) => painter.paint(canvas));
  }

  /** So would the mark of the first word, and its card with it. */
  private _practiseHit(): void {
    const { _engine: engine, _screen: screen } = this;
    if (this._hasPractisedHit || !engine.ready.value) return;
    this._hasPractisedHit = true;
    screen.afterFrame(() => screen.practise((canvas) => paintHit(canvas, rect(0.5, 0.5, 60, 30), engine.paintSpec)));
  }

  /** The pages look different, or memory is short. */
  forgetImages(): void {
    this._stopPreparing?.();
    this._raster.clear();
  }

  /** The end page shows through the canvas, and moves along where pages slide. */
  private _paintTurn(canvas: Canvas, direction: TurnDirection): void {
    const { _turn: turn, _engine: engine } = this;
    const size = this._viewport();
    const present = this._pageAt(this._address);
    const neighbor = engine.neighborPage(direction);
    const isLeaving = this._endPage.isShown;
    const isEntering = !isLeaving && !neighbor && !turn.rubberBand && this._endPage.isMounted;
    if (isLeaving || isEntering) {
      const x = isLeaving ? turn.dx : turn.dx + (turn.dx > 0 ? -size.width : size.width);
      this._endPage.moveTo(turn.mode === 'slide' ? x : 0);
    }
    const current = isLeaving ? endPageOpening : present;
    const target = isLeaving ? present : isEntering ? endPageOpening : this._pageAt(neighbor);
    paintTurn(canvas, turn, current, target, size, engine.paintSpec.pageColor);
  }

  private get _address(): PageAddress {
    return { section: this._engine.sectionIndex, page: this._engine.pageIndex };
  }

  private _pageAt(address: PageAddress | undefined): TurnPage {
    if (!address) return { picture: undefined, image: undefined };
    const { section, page } = address;
    const { layoutSignature, paintSpec } = this._engine;
    const picture = this._engine.pagePictureFor(section, page);
    const image = () => {
      return (
        picture &&
        this._raster.imageFor(`${section} ${page} ${layoutSignature}`, picture, this._viewport(), paintSpec.dpr)
      );
    };
    return {
      picture,
      get image() {
        return image();
      },
    };
  }
}
