/*
 * Runs `AnchorPlacement.compute` over a table of anchors, areas and insets, covering each side a
 * card can take and the limits between them.
 */
import { expect, test } from 'vitest';
import { zeroInsets } from '../../../common/geometry.ts';
import { AnchorPlacement } from './card_placement.ts';

const phone = { width: 400, height: 800 };
const word = (x: number, y: number, height = 20) => ({ x, y, width: 40, height });
const notched = { left: 44, top: 0, right: 44, bottom: 20 };

// A word at y 348 leaves 348 - 16 - 12 = 320 above, exactly the least allowed; a top inset of 1
// makes it 319, and the card goes below, at 348 + 20 + 16 = 384.
test.each([
  [
    'above, where there is room',
    word(150, 500),
    phone,
    zeroInsets,
    { left: 12, width: 376, bottom: 316, maxHeight: 472 },
  ],
  ['above, with just enough room', word(150, 348), phone, zeroInsets, { bottom: 468, maxHeight: 320 }],
  ['below a word near the top', word(150, 100), phone, zeroInsets, { top: 136, maxHeight: 652 }],
  ['below the status bar, too', word(150, 348), phone, { ...zeroInsets, top: 1 }, { top: 384, maxHeight: 404 }],
  ['over a text that fills the page', word(20, -50, 900), phone, zeroInsets, { top: 468, maxHeight: 320 }],
  ['centred on a wide page', word(480, 500), { width: 1000, height: 800 }, zeroInsets, { left: 310, width: 380 }],
  ['clear of a notch', word(780, 250), { width: 844, height: 320 }, notched, { left: 408, top: 12, maxHeight: 276 }],
  ['in the upper middle without a text', undefined, phone, zeroInsets, { left: 12, top: 256 }],
  ['nowhere in a sliver', word(0, 0), { width: 20, height: 10 }, zeroInsets, { left: 12, width: 0, maxHeight: 0 }],
])('a card stands %s', (_, anchor, area, insets, expected) => {
  const placement = AnchorPlacement.compute(anchor, area, insets);
  expect(placement).toMatchObject(expected);
  // `toMatchObject` ignores fields a row leaves out, so this checks separately that exactly one of
  // the two edges is set.
  expect(placement.top === undefined).not.toBe(placement.bottom === undefined);
});
