import './base.css';
import { cssColor } from '../common/color.ts';
import { AppPalette, chosenAppearance, paletteProperties, themeColors } from './palette.ts';

/** Gives the page its look, light or dark as the reader or else the device wants it. Called once, at start. */
export function installTheme(): void {
  const device = matchMedia('(prefers-color-scheme: dark)');
  const apply = () => {
    const { value: chosen } = chosenAppearance;
    const colors = AppPalette[chosen === 'system' ? (device.matches ? 'dark' : 'light') : chosen];
    const { style } = document.documentElement;
    for (const [name, value] of Object.entries(paletteProperties(colors))) style.setProperty(name, value);
    style.colorScheme = colors.brightness;
    // The system's bars around the page.
    for (const bar of document.querySelectorAll<HTMLMetaElement>('meta[name=theme-color]')) {
      bar.content = cssColor(colors.pageBackground);
    }
    themeColors.value = colors;
  };
  device.addEventListener('change', apply);
  chosenAppearance.addListener(apply);
  apply();
}
