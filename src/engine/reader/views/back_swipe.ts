import type { Offset } from '../../../common/geometry.ts';
import { safeAreaInsets } from '../../../platform/safe_area.ts';
import type { ReaderEngine } from '../reader_engine.ts';
import type { HostRef } from './reader_view_host.ts';

/** Beside the left edge a finger leaves the reader instead of moving the text. */
const backEdge = 28;
const backSlop = 8;

export function isBackSwipe(start: Offset, position: Offset): boolean {
  const x = position.x - start.x;
  const isSideways = x >= backSlop && x > Math.abs(position.y - start.y);
  return isSideways && start.x <= safeAreaInsets.value.left + backEdge;
}

/** The first swipe shows the bars, the next one leaves. */
export function swipeBack(engine: ReaderEngine, host: HostRef): void {
  if (engine.chromeVisible) host.current.exit();
  else engine.requestUiToggle();
}
