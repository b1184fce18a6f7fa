import { debugLog, describeError } from '../common/debug_log.ts';

/** Missing in some browsers. */
type LockableOrientation = ScreenOrientation & { lock?: (orientation: 'portrait-primary') => Promise<void> };

const orientation = (): LockableOrientation | undefined => screen.orientation;

/** Browsers hold the screen only for an installed app, or one that fills it. */
export function orientationLockAvailable(): boolean {
  return orientation()?.lock !== undefined && !matchMedia('(display-mode: browser)').matches;
}

/** Holds a phone upright, or lets it turn as its owner has set it. A tablet always turns. */
export async function allowLandscape(isAllowed: boolean): Promise<void> {
  // The screen, not the window: half a tablet is no phone.
  const isTablet = Math.min(screen.width, screen.height) >= 600;
  try {
    if (isAllowed || isTablet) orientation()?.unlock();
    else await orientation()?.lock?.('portrait-primary');
  } catch (error) {
    debugLog(`The screen turns as it likes: ${describeError(error)}`);
  }
}
