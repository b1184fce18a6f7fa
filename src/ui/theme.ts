import './base.css';
import { appearanceCopy } from '../platform/appearance_copy.ts';
import { AppPalette, chosenAppearance, paletteProperties, themeColors } from './palette.ts';
import { paintSystemBar } from './system_bar.ts';

/** Gives the page its look, light or dark as the reader or else the device wants it. Called once, at start. */
export function installTheme(): void {
  const device = matchMedia('(prefers-color-scheme: dark)');
  const apply = () => {
    const { value: chosen } = chosenAppearance;
    const colors = AppPalette[chosen === 'system' ? (device.matches ? 'dark' : 'light') : chosen];
    const { style } = document.documentElement;
    for (const [name, value] of Object.entries(paletteProperties(colors))) style.setProperty(name, value);
    style.colorScheme = colors.brightness;
    themeColors.value = colors;
    paintSystemBar();
  };
  chosenAppearance.value = appearanceCopy.read();
  chosenAppearance.addListener(() => appearanceCopy.write(chosenAppearance.value));
  device.addEventListener('change', apply);
  chosenAppearance.addListener(apply);
  apply();
}
