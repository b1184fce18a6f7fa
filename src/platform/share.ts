export function canShare(): boolean {
  return globalThis.navigator?.share !== undefined;
}

/** Opens the system's share sheet; false where there is none. Closing it without sharing is no failure. */
export async function shareText(text: string): Promise<boolean> {
  if (!canShare()) return false;
  try {
    await navigator.share({ text });
    return true;
  } catch (error) {
    return error instanceof DOMException && error.name === 'AbortError';
  }
}
