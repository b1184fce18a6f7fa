/** The value, or the bound that it passes. When the bounds cross, the lower one wins. */
export function clamp(value: number, low: number, high: number): number {
  return Math.max(Math.min(value, high), low);
}
