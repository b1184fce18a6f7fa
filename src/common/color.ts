/** A colour as 0xAARRGGBB. */
export type Color = number;

export function withAlpha(color: Color, alpha: number): Color {
  return ((Math.round(alpha * 255) << 24) | (color & 0xffffff)) >>> 0;
}

export function cssColor(color: Color): string {
  const hex = (color & 0xffffff).toString(16).padStart(6, '0');
  const alpha = (color >>> 24).toString(16).padStart(2, '0');
  return alpha === 'ff' ? `#${hex}` : `#${hex}${alpha}`;
}
