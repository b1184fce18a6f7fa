import type { CDPSession, Page } from '@playwright/test';
import { Finger } from '../../e2e/testing/touch.ts';
import { pageMetric } from './measure_in_browser.ts';

export interface PanelDrag {
  /** Milliseconds of the page's thread for each frame. */
  readonly work: number;
  /** The share of 60 frames a second that did not come. */
  readonly late: number;
  /** Changes of the document, apart from the panel's place. */
  readonly redrawn: number;
}

const steps = 240;

/** A finger pulls the open panel down by its grab bar. It tells its place twice a frame, and waits for nobody. */
export async function dragPanel(page: Page, cdp: CDPSession): Promise<PanelDrag> {
  await cdp.send('Performance.enable');
  const busy = async () => (await pageMetric(cdp, 'TaskDuration')) * 1000;
  await page.waitForTimeout(3000);
  const sheet = page.locator('[data-tall=true] > * > *');
  const top = (await sheet.boundingBox())!.y;
  const finger = await Finger.on(page);
  await finger.touch('touchStart', [{ x: 195, y: top + 10 }]);
  await finger.moveTo({ x: 195, y: top + 10 }, { x: 195, y: top + 40 });

  const watch = await sheet.evaluateHandle(watchFrames);
  const before = await busy();
  const moves = [];
  for (let step = 1; step <= steps; step++) {
    moves.push(finger.touch('touchMove', [{ x: 195, y: top + 40 + 2 * step }]));
    await new Promise((resolve) => setTimeout(resolve, 8));
  }
  await Promise.all(moves);
  const work = (await busy()) - before;
  const { frames, redrawn } = await watch.jsonValue();
  if ((await sheet.boundingBox())!.y < top + 2 * steps) throw new Error('The panel did not follow the finger.');
  await finger.touch('touchEnd');
  const due = Math.round(((frames.at(-1)! - frames[0]!) * 60) / 1000) + 1;
  return { work: work / frames.length, late: 1 - frames.length / due, redrawn };
}

function watchFrames(sheet: Element) {
  const seen = { frames: [] as number[], redrawn: 0 };
  new MutationObserver((changes) => {
    seen.redrawn += changes.filter(({ target, attributeName }) => target !== sheet || attributeName !== 'style').length;
  }).observe(document.body, { subtree: true, childList: true, attributes: true, characterData: true });
  requestAnimationFrame(function count(time) {
    seen.frames.push(time);
    requestAnimationFrame(count);
  });
  return seen;
}
