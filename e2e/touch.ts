import type { CDPSession, Page } from '@playwright/test';

export interface TouchPoint {
  readonly x: number;
  readonly y: number;
}

/** One finger on the screen, as the browser's own input. */
export class Finger {
  private constructor(private readonly _session: CDPSession) {}

  static async on(page: Page): Promise<Finger> {
    return new Finger(await page.context().newCDPSession(page));
  }

  /** Moves from one point to another, a step a frame, and rests before it lifts unless it throws. */
  async drag(from: TouchPoint, to: TouchPoint, { throws = false } = {}): Promise<void> {
    const steps = throws ? 4 : 12;
    // The events carry the times of a real finger, however busy the machine is.
    let time = Date.now() / 1000;
    await this.touch('touchStart', [from], time);
    for (let step = 1; step <= steps; step++) {
      const part = step / steps;
      const point = { x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part };
      await this.touch('touchMove', [point], (time += 0.016));
    }
    await this.touch('touchEnd', [], time + (throws ? 0.008 : 0.2));
  }

  /** Goes there in steps, and stays on the screen. */
  async moveTo(from: TouchPoint, to: TouchPoint, steps = 12): Promise<void> {
    for (let step = 1; step <= steps; step++) {
      const part = step / steps;
      await this.touch('touchMove', [{ x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part }]);
    }
  }

  async hold(at: TouchPoint, milliseconds: number): Promise<void> {
    await this.touch('touchStart', [at]);
    await new Promise((resolve) => setTimeout(resolve, milliseconds));
    await this.touch('touchEnd', []);
  }

  /** One event with all fingers that are on the screen by then. */
  async touch(
    type: 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel',
    touchPoints: TouchPoint[] = [],
    timestamp?: number,
  ): Promise<void> {
    await this._session.send('Input.dispatchTouchEvent', { type, touchPoints, timestamp });
  }
}
