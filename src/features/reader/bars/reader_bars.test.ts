/*
 * Plays short scripts of reader actions on a real `ReaderBars` and compares what is on the screen
 * as a string of words. `after` builds a fresh situation for each script, runs the steps in order
 * and reads the getters once at the end, so a row checks the final state and none in between. The
 * last test looks at the layout's arithmetic alone.
 */
import { expect, test } from 'vitest';
import { ReadingSituation } from '../reading_situation.ts';
import { ReaderAdaptiveLayout } from './adaptive_layout.ts';
import { ReaderBars, type ReaderPanel } from './reader_bars.ts';

/** Takes steps such as "show toc keyboard", and says what is on the screen then. */
function after(steps: string): string {
  const situation = new ReadingSituation();
  const bars = new ReaderBars(situation);
  const resize = (width: number, height: number, keyboard = 0) =>
    bars.setLayout(new ReaderAdaptiveLayout({ width, height }, keyboard));
  const others: Partial<Record<string, () => unknown>> = {
    show: () => bars.setShown(true),
    hide: () => bars.setShown(false),
    sub: () => bars.setSubPage(true),
    end: () => (situation.endPageShown.value = true),
    // The smallest window here that gets a sidebar; `narrow` and `low` each miss it by one pixel.
    wide: () => resize(1000, 480),
    narrow: () => resize(999, 480),
    low: () => resize(1000, 479),
    keyboard: () => resize(bars.layout.viewportSize.width, bars.layout.viewportSize.height, 300),
  };
  // A word that is not in `others` is a panel's name and acts as a tap on its key, so `font font`
  // opens and closes.
  for (const step of steps.split(' ')) (others[step] ?? (() => bars.togglePanel(step as ReaderPanel)))();
  // The order here is the order of the words expected below. With no panel open, the third entry
  // is called `undefined` and its empty value filters it out.
  const parts = {
    top: bars.showsTopBar,
    keys: bars.shown && bars.showsKeyRow,
    [`${bars.panel}`]: bars.panel,
    sidebar: bars.showsSidebar,
    blocked: bars.blocksPage,
    guarded: bars.guardsText,
    [`leaving-${bars.opening?.panel}`]: !bars.shown && bars.opening,
  };
  return Object.keys(parts)
    .filter((name) => parts[name])
    .join(' ');
}

// In `show hide toc show` the `toc` does nothing, because a key opens a panel only while the bars
// show. `wide show toc hide` leaves nothing behind: the sidebar's opening is dropped at once,
// where a sheet's is kept to slide out.
test.each([
  ['show', 'top keys guarded'],
  ['show font', 'keys font blocked guarded'],
  ['show font font', 'top keys guarded'],
  ['show font sub', 'font blocked guarded'],
  ['show font sub progress', 'keys progress blocked guarded'],
  ['show font hide', 'leaving-font'],
  ['show font sub hide show', 'top keys guarded'],
  ['show hide toc show', 'top keys guarded'],
  ['show toc keyboard', 'toc blocked guarded'],
  ['show end font hide', 'top keys guarded'],
  ['wide show notes', 'top keys notes sidebar'],
  ['wide show toc keyboard', 'top toc sidebar'],
  ['wide show toc hide', ''],
  ['wide show toc progress', 'keys progress blocked guarded'],
  ['wide show toc narrow', 'keys toc blocked guarded'],
  ['wide show toc low', 'keys toc blocked guarded'],
])('%s: %s', (steps, shown) => {
  expect(after(steps)).toBe(shown);
});

test('panels stand in a column of at most 600 over the text', () => {
  const inset = (width: number, hasSidebar: boolean) =>
    new ReaderAdaptiveLayout({ width, height: 800 }, 0).panelInset(hasSidebar);
  // 390 is narrower than the column, so the inset stops at 0. 1280 leaves (1280 - 600) / 2 = 340
  // on either side.
  expect([inset(390, false), inset(1280, false), inset(1280, true)]).toEqual([0, 340, 160]);
});
