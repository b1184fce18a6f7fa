/*
 * Works out how many book columns suit a width.
 */
import { clamp } from '../common/clamp.ts';

export const AppLayout = {
  bookColumns(width: number): number {
    // A width of 800 gives 812 / 172, rounded up to 5; 360 gives 3.
    return clamp(Math.ceil((width + 12) / 172), 3, 12);
  },
};
