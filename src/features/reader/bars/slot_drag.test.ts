/*
 * Feeds finger paths to a `SlotDrag` without any element, and checks the offset, the last answer
 * of `move` and whether letting go would close the sheet.
 */
import { expect, test } from 'vitest';
import { SlotDrag } from './slot_drag.ts';

// The slop of 12 is taken off the way down: at 82 the sheet is pulled by 70, which is not yet
// beyond the limit, at 83 by 71, which is.
test.each([
  { name: 'the first 12 px move nothing', path: [[0, 12]], offset: 0, isSheets: true },
  { name: 'the step that takes the sheet counts once', path: [[0, 20]], offset: 8, isSheets: true },
  {
    name: '82 px spring back',
    path: [
      [0, 20],
      [0, 82],
    ],
    offset: 70,
    isSheets: true,
  },
  { name: '83 px close', path: [[0, 83]], offset: 71, isSheets: true, dismisses: true },
  {
    name: 'pushed back up, the list scrolls on',
    path: [
      [0, 50],
      [0, 5],
      [0, 90],
    ],
    offset: 0,
    isSheets: false,
  },
  {
    name: 'a list that was scrolled away keeps the finger',
    path: [
      [0, -40],
      [0, 90],
    ],
    offset: 0,
    isSheets: false,
  },
  {
    name: 'a sideways finger leaves it where it is',
    path: [
      [0, 30],
      [40, 32],
      [40, 90],
    ],
    offset: 18,
    isSheets: false,
  },
  { name: 'a sheet on its way back is caught', caught: 30, path: [[0, 5]], offset: 35, isSheets: true },
])('$name', ({ caught = 0, path, offset, isSheets, dismisses = false }) => {
  // A caught sheet has no slop: from 30, a finger that goes 5 further gives 35.
  const drag = new SlotDrag({ x: 0, y: 0 }, caught);
  const answers = path.map(([x, y]) => drag.move({ x: x!, y: y! }));
  expect([drag.offset, answers.at(-1), drag.dismisses]).toEqual([offset, isSheets, dismisses]);
});
