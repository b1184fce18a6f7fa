import { BookDocument } from '../../src/engine/book/book_document.ts';
import { testBook } from '../../src/engine/book/testing/test_book.ts';
import { FontRegistry } from '../../src/engine/layout/font_registry.ts';
import { ImageStore } from '../../src/engine/layout/image_store.ts';
import { LayoutSpec } from '../../src/engine/layout/layout_spec.ts';
import { PaintSpec } from '../../src/engine/layout/paint_spec.ts';
import { SectionLayout } from '../../src/engine/layout/section_layout.ts';
import { prepareSection } from '../../src/engine/layout/section_resources.ts';
import { PagePainter } from '../../src/engine/paint/page_painter.ts';
import { PageRaster } from '../../src/engine/paint/page_raster.ts';
import { backgroundAssetFor, loadReaderBackground } from '../../src/engine/paint/reader_background.ts';
import { type TurnPage, paintTurn } from '../../src/engine/reader/turn/paint_turn.ts';
import { TurnController, type TurnDirection } from '../../src/engine/reader/turn/turn_controller.ts';
import type { PageMode, ReaderBackground, ReaderThemeColor } from '../../src/engine/settings/reader_options.ts';
import { ReaderSettings } from '../../src/engine/settings/reader_settings.ts';
import { loadSkiaInBrowser } from '../../src/skia/load_in_browser.ts';
import { Picture } from '../../src/skia/picture.ts';
import { ScreenSurface } from '../../src/skia/screen_surface.ts';
import { skiaMemory } from '../../src/skia/skia.ts';

/** A view of two pages, or two spreads, to turn between. */
export interface SceneOptions {
  readonly width: number;
  readonly height: number;
  readonly dpr: number;
  readonly theme?: ReaderThemeColor;
  readonly background?: ReaderBackground;
  readonly rtl?: boolean;
  readonly spread?: boolean;
}

const prose = [
  'It was the best of times, it was the worst of times, it was the age of wisdom, it was the age of foolishness, ' +
    'it was the epoch of belief, it was the epoch of incredulity, it was the season of Light, it was the season of ' +
    'Darkness, it was the spring of hope, it was the winter of despair.',
  'There were a king with a large jaw and a queen with a plain face, on the throne of England; there were a king ' +
    'with a large jaw and a queen with a fair face, on the throne of France.',
  'In both countries it was clearer than crystal to the lords of the State preserves of loaves and fishes, that ' +
    'things in general were settled for ever.',
];
const fullTurn: Readonly<Record<PageMode, number>> = { simulation: 380, cover: 280, slide: 260, scroll: 260 };
const frameInterval = 1000 / 60;

/** Frames that come when the scene says so. */
class SceneClock {
  private _callback: ((time: number) => void) | undefined;

  request(callback: (time: number) => void): number {
    this._callback = callback;
    return 1;
  }

  cancel(): void {
    this._callback = undefined;
  }

  run(time: number): void {
    const callback = this._callback;
    this._callback = undefined;
    callback?.(time);
  }
}

export class Scene {
  private readonly _surface = new ScreenSurface(document.querySelector('canvas')!);
  private readonly _raster = new PageRaster((width, height, draw) => this._surface.rasterise(width, height, draw));
  private _options!: SceneOptions;
  private _paint!: PaintSpec;
  private _pictures: readonly Picture[] = [];

  /** Answers whether the graphics processor draws. */
  async setUp(options: SceneOptions): Promise<boolean> {
    const { width, height, dpr, theme = 'white', background = 'plain', rtl = false, spread = false } = options;
    this._options = options;
    this._raster.clear();
    for (const picture of this._pictures) picture.dispose();
    const asset = backgroundAssetFor(background, theme);
    this._paint = PaintSpec.fromTheme(theme, dpr, {
      backgroundStyle: background,
      backgroundImage: asset === undefined ? undefined : await loadReaderBackground(asset),
    });
    const pages = await this._layOutPages({ width: spread ? width / 2 : width, height }, rtl);
    this._pictures = spread ? [0, 2].map((i) => this._spreadOf(pages[i]!, pages[i + 1]!)) : pages.slice(0, 2);
    for (const page of spread ? pages : pages.slice(2)) page.dispose();
    this._surface.resize(width * dpr, height * dpr);
    return this._surface.isGpu;
  }

  /** A turn's frames side by side: at its start, at a quarter, half and three quarters of the way, at its end. */
  tapStrip(mode: PageMode, direction: TurnDirection): string {
    const { turn, clock } = this._newTurn(mode);
    void turn.animateTurn(direction);
    clock.run(0);
    return this._strip(turn, [0.01, 0.25, 0.5, 0.75, 0.99], (share) => {
      // Fast at first; and the first frame counts for one of the screen's.
      clock.run((1 - (1 - share) ** (1 / 3)) * fullTurn[mode] - frameInterval);
    });
  }

  /** The same under a finger that takes the page low at its edge and carries it across and upwards. */
  dragStrip(mode: PageMode, direction: TurnDirection): string {
    const { width, height, rtl = false } = this._options;
    const { turn, clock } = this._newTurn(mode);
    const fromRight = (direction === 'next') !== rtl;
    const start = { x: fromRight ? width - 4 : 4, y: height * 0.93 };
    turn.beginDrag(start, true, true);
    return this._strip(turn, [0.03, 0.25, 0.5, 0.75, 0.97], (share) => {
      const way = share * (width - 8);
      turn.updateDrag({ x: start.x + (fromRight ? -way : way), y: start.y - share * height * 0.3 });
      // Time for the page's edge to catch up with the finger.
      clock.run(0);
      clock.run(1000);
    });
  }

  /** Script time of a turn's frames in milliseconds: the least of several runs, as other programs only add to it. */
  async frameTimes(mode: PageMode, runs: number): Promise<number[]> {
    const gl = this._surface.element.getContext('webgl2')!;
    const times: number[] = [];
    for (let run = 0; run < runs; run++) {
      const { turn, clock } = this._newTurn(mode);
      void turn.animateTurn(run % 2 === 0 ? 'next' : 'prev');
      for (let frame = 0; turn.phase !== 'idle'; frame++) {
        await new Promise(requestAnimationFrame);
        const start = performance.now();
        clock.run(frame * frameInterval);
        this._draw(turn);
        times[frame] = Math.min(performance.now() - start, times[frame] ?? Infinity);
        // Else the graphics processor's own time would hold up the next frame.
        gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4));
      }
      turn.dispose();
    }
    return times;
  }

  /** Plays turns with freshly painted pages, and tells how large the library's memory is after each hundred. */
  async memoryOver(turns: number): Promise<number[]> {
    const memory: number[] = [];
    for (let i = 0; i < turns; i++) {
      if (i % 10 === 0) await this.setUp(this._options);
      const { turn, clock } = this._newTurn(i % 3 === 0 ? 'cover' : 'simulation');
      void turn.animateTurn(i % 2 === 0 ? 'next' : 'prev');
      for (let time = 0; turn.phase !== 'idle'; time += 100) {
        clock.run(time);
        this._draw(turn);
      }
      turn.dispose();
      await new Promise(requestAnimationFrame);
      if (i % 100 === 99) memory.push(skiaMemory());
    }
    return memory;
  }

  private _strip(turn: TurnController, shares: readonly number[], show: (share: number) => void): string {
    const frame = { width: 390, height: Math.round((390 * this._options.height) / this._options.width) };
    const strip = document.createElement('canvas');
    strip.width = (frame.width + 10) * shares.length - 10;
    strip.height = frame.height;
    const context = strip.getContext('2d')!;
    context.imageSmoothingQuality = 'high';
    context.fillStyle = '#d0207f';
    context.fillRect(0, 0, strip.width, strip.height);
    for (const [i, share] of shares.entries()) {
      show(share);
      this._draw(turn);
      context.drawImage(this._surface.element, i * (frame.width + 10), 0, frame.width, frame.height);
    }
    turn.dispose();
    return strip.toDataURL('image/png');
  }

  private _newTurn(mode: PageMode): { turn: TurnController; clock: SceneClock } {
    const { width, height, rtl = false, spread = false } = this._options;
    const clock = new SceneClock();
    const turn = new TurnController(mode, rtl, clock);
    turn.pageWidth = width;
    turn.pageHeight = height;
    turn.spreadLeafWidth = spread ? width / 2 : 0;
    turn.spineX = width / 2;
    return { turn, clock };
  }

  private _draw(turn: TurnController): void {
    const { width, height, dpr } = this._options;
    this._surface.draw((canvas) => {
      canvas.save();
      canvas.scale(dpr);
      paintTurn(canvas, turn, this._page(0), this._page(1), { width, height }, this._paint.pageColor);
      canvas.restore();
    });
  }

  private _page(index: number): TurnPage {
    const picture = this._pictures[index]!;
    const image = () => this._raster.imageFor(String(index), picture, this._options, this._options.dpr);
    return {
      picture,
      get image() {
        return image();
      },
    };
  }

  private async _layOutPages(pageSize: { width: number; height: number }, rtl: boolean): Promise<Picture[]> {
    const body = `<h2>Chapter One</h2>${prose
      .map((text) => `<p>${text}</p>`)
      .join('')
      .repeat(8)}`;
    const book = BookDocument.open(testBook([body]));
    const spec = LayoutSpec.fromSettings(new ReaderSettings(), pageSize, { ...book.info, rtl });
    const model = book.section(0);
    const nothing = () => Promise.resolve(undefined);
    const resources = await prepareSection(model, spec, new FontRegistry(), new ImageStore(nothing, nothing));
    const layout = new SectionLayout(0, spec);
    for (const _ of layout.steps(model, resources, () => this._paint));
    const { left, top, right, bottom } = spec.insets;
    const insets = { insetLeft: left, insetTop: top, insetRight: right, insetBottom: bottom };
    const painter = new PagePainter({ pageSize, safeTop: 0, safeBottom: 0, ...insets });
    const pictures = layout.pages
      .slice(0, 4)
      .map((page, i) => painter.paint(page, this._paint, undefined, `${i + 1} / 120`, 'Chapter One'));
    layout.dispose();
    return pictures;
  }

  private _spreadOf(first: Picture, second: Picture): Picture {
    const { width, height, rtl = false } = this._options;
    return Picture.record({ width, height }, (canvas) => {
      canvas.drawPicture(rtl ? second : first);
      canvas.translate(width / 2, 0);
      canvas.drawPicture(rtl ? first : second);
    });
  }
}

declare global {
  interface Window {
    /** For the tool that drives this page. */
    scene: Promise<Scene>;
  }
}

window.scene = loadSkiaInBrowser().then(() => new Scene());
