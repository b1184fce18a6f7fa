import { type Color, cssColor } from '../common/color.ts';
import { themeColors } from './palette.ts';

const tints: { readonly color: Color }[] = [];

/** Paints the system's bars around the page: in the newest tint, else as the app's pages. */
export function paintSystemBar(): void {
  const color = tints.at(-1)?.color ?? themeColors.value.pageBackground;
  for (const bar of document.querySelectorAll<HTMLMetaElement>('meta[name=theme-color]')) bar.content = cssColor(color);
}

/** Returns the function that gives the bars back. */
export function tintSystemBar(color: Color): () => void {
  const tint = { color };
  tints.push(tint);
  paintSystemBar();
  return () => {
    tints.splice(tints.indexOf(tint), 1);
    paintSystemBar();
  };
}
