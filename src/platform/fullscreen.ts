/** Whether pages can hide the browser's and the system's bars here. */
export function fullscreenAvailable(): boolean {
  return document.fullscreenEnabled === true;
}

/** Call it from a tap; false when the browser refused. */
export async function setFullscreen(on: boolean): Promise<boolean> {
  if (!fullscreenAvailable()) return false;
  try {
    if (on) await document.documentElement.requestFullscreen({ navigationUI: 'hide' });
    else if (document.fullscreenElement) await document.exitFullscreen();
    return true;
  } catch {
    return false;
  }
}
