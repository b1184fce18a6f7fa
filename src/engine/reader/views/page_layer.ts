import { type Size } from '../../../common/geometry.ts';
import type { Canvas } from '../../../skia/canvas.ts';
import { PageRaster } from '../../paint/page_raster.ts';
import type { PageAddress } from '../position.ts';
import type { ReaderEngine } from '../reader_engine.ts';
import { paintTurn, type TurnPage } from '../turn/paint_turn.ts';
import type { TurnController, TurnDirection } from '../turn/turn_controller.ts';
import { paintMarks } from './paint_marks.ts';
import type { PageScreen } from './page_screen.ts';

const directions: readonly TurnDirection[] = ['next', 'prev'];

/** Draws the page that shows, or the turn between two. Keeps the pixels of the pages that may bend next. */
export class PageLayer {
  private readonly _raster: PageRaster;
  private _stopPreparing: (() => void) | undefined;

  constructor(
    private readonly _engine: ReaderEngine,
    private readonly _turn: TurnController,
    private readonly _screen: PageScreen,
    private readonly _viewport: () => Size,
  ) {
    this._raster = new PageRaster((width, height, draw) => _screen.rasterise(width, height, draw));
  }

  paint(canvas: Canvas): void {
    const { pageColor } = this._engine.paintSpec;
    const { direction, phase } = this._turn;
    if (phase !== 'idle' && direction) {
      const present = this._pageAt(this._address);
      const target = this._pageAt(this._engine.neighborPage(direction));
      paintTurn(canvas, this._turn, present, target, this._viewport(), pageColor);
      return;
    }
    canvas.fill(pageColor);
    const { currentPicture } = this._engine;
    if (currentPicture) canvas.drawPicture(currentPicture);
    paintMarks(canvas, this._engine);
  }

  /** Has the pixels ready that the next turn can bend, one page after each frame so that none comes late. */
  prepare(): void {
    this._stopPreparing?.();
    if (this._engine.pageMode !== 'simulation' || this._engine.isFlowing || !this._engine.currentPicture || !this._screen.isGpu) return;
    const waiting = [this._address, ...directions.map((direction) => this._engine.neighborPage(direction))];
    const step = () => {
      if (this._turn.phase !== 'idle') return;
      void this._pageAt(waiting.shift())?.image;
      if (waiting.length > 0) this._stopPreparing = this._screen.afterFrame(step);
    };
    this._stopPreparing = this._screen.afterFrame(step);
  }

  /** The pages look different, or memory is short. */
  forgetImages(): void {
    this._stopPreparing?.();
    this._raster.clear();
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
      return picture && this._raster.imageFor(`${section} ${page} ${layoutSignature}`, picture, this._viewport(), paintSpec.dpr);
    };
    return {
      picture,
      get image() {
        return image();
      },
    };
  }
}
