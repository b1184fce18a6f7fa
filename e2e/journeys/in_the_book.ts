import type { Page } from '@playwright/test';
import { readFileSync } from 'node:fs';
import { expect } from '../testing/app.ts';
import { Finger, type TouchPoint } from '../testing/touch.ts';

/** One of the local service's tales as plain text, without the facts at its head. */
export function tale(name: string): string {
  return readFileSync(`service/content/catalog/tales/${name}.txt`, 'utf8').replace(/^.*?\n\n/s, '');
}

/** Until nothing moves or lies over the text. */
export async function settle(page: Page): Promise<void> {
  await expect(page.getByTestId('reader-text')).not.toBeEmpty({ timeout: 30_000 });
  await expect(page.locator('[data-route="/reader"]')).toHaveCSS('translate', 'none');
  await expect(page.getByTestId('chrome-edge-handle')).toBeVisible();
}

export async function swipeOn(page: Page): Promise<void> {
  await settle(page);
  const text = page.getByTestId('reader-text');
  const before = await text.textContent();
  const { width, height } = page.viewportSize()!;
  await (await Finger.on(page)).drag({ x: width - 40, y: height * 0.7 }, { x: 60, y: height * 0.65 });
  await expect(text).not.toHaveText(before!);
}

/** Does that at `y`, and a little further along each time, until the finger has met a word and `key` shows. */
async function onText(page: Page, y: number, key: string, touch: (finger: Finger, at: TouchPoint) => Promise<unknown>) {
  const finger = await Finger.on(page);
  let tries = 0;
  await settle(page);
  await expect(async () => {
    if (!(await page.getByTestId(key).isVisible())) await touch(finger, { x: 150 + 9 * tries, y: y + 11 * tries++ });
    await expect(page.getByTestId(key)).toBeVisible({ timeout: 2500 });
  }).toPass({ intervals: [0], timeout: 30_000 });
}

export function tapWord(page: Page, y: number): Promise<void> {
  return onText(page, y, 'word-card', (finger, at) => finger.tap(at));
}

export function tapSentence(page: Page, y: number): Promise<void> {
  return onText(page, y, 'sentence-card', (finger, at) => finger.tap(at, 2));
}

export function selectWord(page: Page, y: number): Promise<void> {
  return onText(page, y, 'selection-menu', (finger, at) => finger.hold(at, 700));
}
