import './base.css';
import { AppPalette, paletteProperties, systemColors } from './palette.ts';

/** Gives the page the app's look and follows the system's light or dark theme. Called once, before anything is drawn. */
export function installTheme(): void {
  const dark = matchMedia('(prefers-color-scheme: dark)');
  const apply = () => {
    const colors = dark.matches ? AppPalette.dark : AppPalette.light;
    const { style } = document.documentElement;
    for (const [name, value] of Object.entries(paletteProperties(colors))) style.setProperty(name, value);
    style.colorScheme = colors.brightness;
    systemColors.value = colors;
  };
  dark.addEventListener('change', apply);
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
