/** Only a native app around the page hears them. */
export function volumeKeysAvailable(): boolean {
  return window.vunaHost !== undefined;
}
