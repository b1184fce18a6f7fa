/** Calls back once before the next frame is drawn, with the frame's time in milliseconds. */
export interface FrameClock {
  request(callback: (time: number) => void): number;
  cancel(handle: number): void;
  /** The reader has asked for reduced motion: an animation's first frame is its last. */
  readonly skipsMotion?: boolean;
}

const frameInterval = 1000 / 60;

/** Runs from 0 to 1, one step a frame, fast at first and gently towards the end. */
export class FrameAnimation {
  private _frame: number | undefined;
  private _elapsed = 0;
  private _run = 0;

  constructor(
    private readonly _clock: FrameClock,
    private readonly _onTick: () => void,
    private readonly _onEnd: () => void = () => {},
  ) {}

  get value(): number {
    return 1 - (1 - this._elapsed) ** 3;
  }

  get running(): boolean {
    return this._frame !== undefined;
  }

  /** Starts anew from 0. */
  run(duration: number): void {
    this.stop();
    const run = this._run;
    this._elapsed = 0;
    const { skipsMotion } = this._clock;
    let start: number | undefined;
    const step = (time: number) => {
      // The first frame moves already, however long it took to come: a turn answers at once and never jumps.
      start ??= time - frameInterval;
      this._elapsed = skipsMotion ? 1 : Math.min((time - start) / duration, 1);
      const ends = this._elapsed === 1;
      this._frame = ends ? undefined : this._clock.request(step);
      this._onTick();
      if (ends && run === this._run) this._onEnd();
    };
    this._frame = this._clock.request(step);
  }

  stop(): void {
    this._run++;
    if (this._frame !== undefined) this._clock.cancel(this._frame);
    this._frame = undefined;
  }
}
