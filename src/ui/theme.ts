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
  keepClearOfKeyboard();
}

/** Some browsers lay the keyboard over the page instead of making it smaller: the app then takes the part in sight. */
function keepClearOfKeyboard(): void {
  const view = window.visualViewport;
  if (!view) return;
  const measure = () => {
    const hidden = view.scale === 1 ? window.innerHeight - view.height : 0;
    const { style } = document.documentElement;
    style.setProperty('--view-top', hidden > 0 ? `${view.offsetTop}px` : '0px');
    style.setProperty('--view-bottom', hidden > 0 ? `${hidden - view.offsetTop}px` : '0px');
  };
  view.addEventListener('resize', measure);
  view.addEventListener('scroll', measure);
}
