import type { Offset } from '../../../common/geometry.ts';
import { followDrag, isScrolled } from '../../../ui/layers/sheet_drag.ts';
import { prefersReducedMotion } from '../../../ui/reduced_motion.ts';

/** So far a finger goes down before the sheet follows, and sideways before the sheet lets go of it. */
const downSlop = 12;
const sideSlop = 16;
/** Let go further down than this, the sheet closes. */
const dismissDistance = 70;

/** One finger on a panel: how far it has pulled the sheet down, if at all. */
export class SlotDrag {
  private _origin: Offset | undefined;
  private _isPulling: boolean;

  constructor(
    start: Offset,
    /** Above 0 when the finger catches a sheet that springs back. */
    private _offset: number,
  ) {
    this._isPulling = _offset > 0;
    this._origin = { x: start.x, y: start.y - (this._isPulling ? _offset : -downSlop) };
  }

  get offset(): number {
    return this._offset;
  }

  get dismisses(): boolean {
    return this._offset > dismissDistance;
  }

  /** True while the movement is the sheet's; else what lies under the finger may scroll. */
  move({ x, y }: Offset): boolean {
    if (!this._origin) return false;
    const pull = y - this._origin.y;
    const down = this._isPulling ? pull : pull + downSlop;
    const sideways = Math.abs(x - this._origin.x);
    const isSideways = sideways > sideSlop && sideways > Math.abs(down);
    if (!isSideways) this._offset = Math.max(0, pull);
    if (isSideways || (this._isPulling ? pull <= 0 : down < -downSlop)) {
      this._origin = undefined;
      return false;
    }
    this._isPulling ||= pull > 0;
    return this._isPulling || down > sideways;
  }
}

/** Lets a finger pull the sheet down and away. Returns the function that ends it. */
export function followPull(sheet: HTMLElement, dismiss: () => void): () => void {
  let drag: SlotDrag | undefined;
  const place = (offset: number, transition = 'none') => {
    sheet.style.transition = transition;
    sheet.style.translate = `0 ${offset}px`;
  };
  return followDrag(sheet, {
    begin(x, y, { target }) {
      const offset = sheet.getBoundingClientRect().top - sheet.parentElement!.getBoundingClientRect().top;
      drag = offset <= 0 && isScrolled(target, sheet) ? undefined : new SlotDrag({ x, y }, offset);
      if (drag) place(offset);
    },
    move(x, y) {
      if (!drag) return false;
      const isSheets = drag.move({ x, y });
      place(drag.offset);
      return isSheets;
    },
    end({ type }) {
      if (drag?.dismisses && type !== 'touchcancel') dismiss();
      else if (drag) place(0, prefersReducedMotion() ? 'none' : 'translate 180ms var(--ease-out-cubic)');
      drag = undefined;
    },
  });
}
