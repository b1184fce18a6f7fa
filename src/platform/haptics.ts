/** A short tick under the finger, on the phones whose browser gives one. */
export function hapticClick(): void {
  globalThis.navigator?.vibrate?.(10);
}
