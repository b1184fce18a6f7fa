import type { TurnDirection } from '../turn/turn_controller.ts';
import type { KeyPress } from './use_keys.ts';

/** Where a key turns to; arrows follow the book's direction. */
export function directionOfKey({ key, shiftKey }: KeyPress, rtl: boolean): TurnDirection | undefined {
  switch (key) {
    case 'ArrowLeft':
      return rtl ? 'next' : 'prev';
    case 'ArrowRight':
      return rtl ? 'prev' : 'next';
    case 'PageDown':
      return 'next';
    case 'PageUp':
      return 'prev';
    case ' ':
      return shiftKey ? 'prev' : 'next';
    default:
      return undefined;
  }
}
