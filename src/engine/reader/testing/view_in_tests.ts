import { afterEach, beforeEach, vi } from 'vitest';
import type { Offset, Size } from '../../../common/geometry.ts';
import type { Canvas } from '../../../skia/canvas.ts';
import { rasterise } from '../../../skia/picture.ts';
import type { RasterImage } from '../../../skia/raster_image.ts';
import { setUpSkia } from '../../../skia/testing/skia_in_tests.ts';
import { ReaderSettings } from '../../settings/reader_settings.ts';
import type { ReaderEngine } from '../reader_engine.ts';
import type { PageScreen } from '../views/page_screen.ts';
import type { ReaderViewHost } from '../views/reader_view_host.ts';
import type { PointerListener } from '../views/use_pointers.ts';
import { passTime, phone, TestReader } from './reader_in_tests.ts';
import { TestFrames } from './test_frames.ts';

const interval = 16;

/** For the top of a test file: timers run when a test lets them, and `end` ends what it opened. */
export function setUpViews(end: () => void): void {
  setUpSkia();
  beforeEach(() => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
  });
  afterEach(async () => {
    end();
    await passTime(2000);
    vi.useRealTimers();
  });
}

/** A screen whose frames come when the test lets them. */
export class TestScreen implements PageScreen {
  readonly clock = new TestFrames(interval);
  readonly isGpu = true;

  afterFrame(callback: () => void): () => void {
    const handle = this.clock.request(callback);
    return () => this.clock.cancel(handle);
  }

  rasterise(_width: number, _height: number, draw: (canvas: Canvas) => void): RasterImage {
    return rasterise(8, 8, draw);
  }

  practise(): void {}

  repaint(): void {}

  /** Called where a frame would be painted: nothing but promises has run since its callbacks. */
  onPaint: (() => void) | undefined;

  /** Runs frames, with what they start, until none is asked for; or so many. */
  async run(frames = Number.POSITIVE_INFINITY): Promise<void> {
    for (let quiet = 0; quiet < 2 && frames > 0; frames--) {
      const wasAskedFor = this.clock.next();
      await new Promise((resolve) => setImmediate(resolve));
      this.onPaint?.();
      await passTime(interval);
      quiet = wasAskedFor ? 0 : quiet + 1;
    }
  }

  /** Runs frames until a promise has its answer, and then until nothing moves. */
  async finish<T>(promise: Promise<T>): Promise<T> {
    let isDone = false;
    const end = () => {
      isDone = true;
    };
    promise.then(end, end);
    while (!isDone) await this.run(1);
    await this.run();
    return promise;
  }
}

export class TestHost implements ReaderViewHost {
  readonly log: string[] = [];
  hasEndPage = false;
  onPrepareEndDetail: (() => Promise<void>) | undefined;

  get current(): this {
    return this;
  }

  exit(): void {
    this.log.push('exit');
  }

  showFootnote(text: string): void {
    this.log.push(`footnote ${text}`);
  }

  onReachEnd = (): void => {
    this.log.push('end');
  };

  onEndDetailChanged = (isShown: boolean): void => {
    this.log.push(`end page ${isShown}`);
  };
}

/** Opens a book; on the screen its view is there before it, which `onEngine` can make. */
export async function openForView(
  bytes: Uint8Array,
  host: TestHost,
  settings: Partial<ReaderSettings> = {},
  onEngine: (engine: ReaderEngine) => void = () => {},
): Promise<TestReader> {
  const reader = new TestReader();
  const { engine } = reader;
  engine.applySettings(new ReaderSettings(settings));
  engine.events.listen((event) => {
    if (event.kind === 'uiToggle') engine.setChromeVisible(!engine.chromeVisible);
    if (event.kind === 'uiToggle') host.log.push(`bars ${engine.chromeVisible}`);
    if (event.kind === 'hit') host.log.push(`${event.hit.kind} ${event.hit.text}`);
  });
  onEngine(engine);
  await reader.open(bytes);
  await reader.settle();
  return reader;
}

/** Fingers on a view, with the times of real ones. */
export class TestFingers {
  private _time = 1000;
  readonly size: Size = phone;

  constructor(private readonly _view: PointerListener) {}

  down(position: Offset, pointer = 1): void {
    this._view.down({ pointer, position, time: this._time }, undefined as unknown as Element);
  }

  /** In steps of a frame. */
  async move(from: Offset, to: Offset, { frames = 10, pointer = 1 } = {}): Promise<void> {
    for (let i = 1; i <= frames; i++) {
      this._time += interval;
      const part = i / frames;
      const position = { x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part };
      this._view.move({ pointer, position, time: this._time });
      await passTime(0);
    }
  }

  up(position: Offset, { rests = false, pointer = 1 } = {}): void {
    this._time += rests ? 200 : 4;
    this._view.up({ pointer, position, time: this._time });
  }

  cancel(pointer = 1): void {
    this._view.cancel(pointer);
  }

  tap(x: number, y: number): void {
    this._time += 50;
    this.down({ x, y });
    this._time += 60;
    this.up({ x, y });
  }
}
