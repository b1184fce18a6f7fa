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

const channelShifts = [16, 8, 0];

/** The opaque colour that lies this share of the way from one colour to another. */
export function mixColors(from: Color, to: Color, share: number): Color {
  return channelShifts.reduce((mixed, shift) => {
    const [a, b] = [(from >> shift) & 0xff, (to >> shift) & 0xff];
    return mixed + (Math.round(a + (b - a) * share) << shift);
  }, 0xff000000);
}

/** Of two opaque colours, as the accessibility guidelines measure it: from 1 for equal ones to 21. */
export function contrastRatio(a: Color, b: Color): number {
  const ratio = (luminance(a) + 0.05) / (luminance(b) + 0.05);
  return Math.max(ratio, 1 / ratio);
}

function luminance(color: Color): number {
  const [red, green, blue] = channelShifts.map((shift) => {
    const value = ((color >> shift) & 0xff) / 255;
    return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!;
}
