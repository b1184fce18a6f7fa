import type { CDPSession, Locator, Page } from '@playwright/test';
import { expect, top } from './app.ts';

export interface TouchPoint {
  readonly x: number;
  readonly y: number;
}

/** The points of a movement, one for each step. */
function path(from: TouchPoint, to: TouchPoint, steps: number): readonly TouchPoint[] {
  return Array.from({ length: steps }, (_, i) => {
    const part = (i + 1) / steps;
    return { x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part };
  });
}

/** One finger on the screen, as the browser's own input. */
export class Finger {
  private constructor(private readonly _session: CDPSession) {}

  static async on(page: Page): Promise<Finger> {
    return new Finger(await page.context().newCDPSession(page));
  }

  /** Moves from one point to another, a step a frame, and rests before it lifts unless it throws. */
  async drag(from: TouchPoint, to: TouchPoint, { throws = false } = {}): Promise<void> {
    // The events carry the times of a real finger, however busy the machine is.
    let time = Date.now() / 1000;
    await this.touch('touchStart', [from], time);
    for (const point of path(from, to, throws ? 4 : 12)) await this.touch('touchMove', [point], (time += 0.016));
    await this.touch('touchEnd', [], time + (throws ? 0.008 : 0.2));
  }

  /** Goes there in steps, and stays on the screen. */
  async moveTo(from: TouchPoint, to: TouchPoint): Promise<void> {
    for (const point of path(from, to, 12)) await this.touch('touchMove', [point]);
  }

  /** The events go out together, so that a busy machine can't pull a double tap apart. */
  async tap(at: TouchPoint, count = 1): Promise<void> {
    const time = Date.now() / 1000;
    const events = Array.from({ length: count }, (_, i) => [
      this.touch('touchStart', [at], time + i * 0.1),
      this.touch('touchEnd', [], time + i * 0.1 + 0.03),
    ]);
    await Promise.all(events.flat());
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

export async function longPress(target: Locator): Promise<void> {
  await target.click({ trial: true });
  const box = (await target.boundingBox())!;
  await (await Finger.on(target.page())).hold({ x: box.x + 40, y: box.y + 80 }, 700);
}

/** Lays a keyboard of that height over the page, as a phone tells of it; 0 takes it away. */
export async function showKeyboard(page: Page, height: number): Promise<void> {
  await page.evaluate((covered) => {
    Object.defineProperty(visualViewport, 'height', { configurable: true, get: () => innerHeight - covered });
    visualViewport!.dispatchEvent(new Event('resize'));
  }, height);
}

/**
 * Taps twice near the button's right end, however slow the machine is: the second tap comes so many milliseconds after
 * the first one has led elsewhere. Gives the names of what pointers and clicks have reached. The page's clock has to be
 * installed.
 */
export async function tapTwice(button: Locator, gap: number): Promise<string[]> {
  const page = button.page();
  await button.click({ trial: true });
  const { x, y, width, height } = (await button.boundingBox())!;
  const spot = { x: x + width * 0.8, y: y + height / 2 };
  const reached = await page.evaluateHandle(() => {
    const names: string[] = [];
    const note = ({ target }: Event) => {
      const route = (target as Element).closest('[data-route]');
      if (route) names.push((target as Element).closest<HTMLElement>('[data-testid]')?.dataset['testid'] ?? 'page');
    };
    for (const type of ['pointerdown', 'click']) addEventListener(type, note, true);
    return names;
  });
  const before = (await top(page).getAttribute('data-route'))!;
  // A busy machine takes a while to pass this on, and a moment gone by can't be paused at.
  await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 10_000);
  const finger = await Finger.on(page);
  await finger.tap(spot);
  await expect(top(page)).not.toHaveAttribute('data-route', before);
  await page.clock.runFor(gap);
  await finger.tap(spot);
  await page.clock.resume();
  return reached.jsonValue();
}
