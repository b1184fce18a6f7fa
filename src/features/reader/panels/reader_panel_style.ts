import type { CSSProperties } from 'react';
import { type Color, contrastRatio, cssColor, mixColors, withAlpha } from '../../../common/color.ts';
import { type ReaderThemeColor, readerThemeColors } from '../../../engine/settings/reader_options.ts';
import { type AppColors, AppPalette, paletteProperties } from '../../../ui/palette.ts';

const black = 0xff000000;
const white = 0xffffffff;
const accents = { white: 0xff1689fa, sepia: 0xffa9772f, green: 0xff279534, night: 0xff83bdff };

/** The colours of the bars and panels around a page; they follow the reading theme, never the app's appearance. */
export const ReaderPanelStyle = {
  accent: (theme: ReaderThemeColor): Color => accents[theme],

  surface: (theme: ReaderThemeColor): Color => (theme === 'night' ? 0xff222222 : readerThemeColors[theme].pageColor),

  trackInactive: (theme: ReaderThemeColor): Color =>
    theme === 'night' ? 0xff393939 : mixColors(readerThemeColors[theme].pageColor, black, 0.035),

  controlFill: (theme: ReaderThemeColor): Color =>
    theme === 'white' ? 0xffe9f4ff : ReaderPanelStyle.trackInactive(theme),

  trackActive: (theme: ReaderThemeColor): Color =>
    mixColors(ReaderPanelStyle.trackInactive(theme), accents[theme], theme === 'night' ? 0.22 : 0.12),

  thumbOutline: (theme: ReaderThemeColor): Color => withAlpha(accents[theme], 0.22),

  outline: (theme: ReaderThemeColor): Color => withAlpha(readerThemeColors[theme].textColor, 0.16),
};

/**
 * The reading theme as custom properties: the palette's own, so that shared controls fit by themselves, and the panels'.
 * `--accent` is for lines and fills; words take `--accent-text`.
 */
export function readerPanelProperties(theme: ReaderThemeColor): CSSProperties {
  const isNight = theme === 'night';
  const { textColor } = readerThemeColors[theme];
  const surface = ReaderPanelStyle.surface(theme);
  const accent = ReaderPanelStyle.accent(theme);
  const controlFill = ReaderPanelStyle.controlFill(theme);
  const trackInactive = ReaderPanelStyle.trackInactive(theme);
  const trackActive = ReaderPanelStyle.trackActive(theme);
  const raised = isNight ? 0xff3a3a3e : white;
  const dimmed = mixColors(surface, textColor, 0.55);
  const legible = (color: Color, background: Color): Color =>
    contrastRatio(color, background) >= 4.5
      ? color
      : legible(mixColors(color, isNight ? white : black, 0.03), background);

  const palette: AppColors = {
    ...AppPalette[isNight ? 'dark' : 'light'],
    brand: accent,
    accent,
    accentText: legible(accent, trackInactive),
    primary: legible(accent, surface),
    primaryEnd: legible(accent, surface),
    pageBackground: surface,
    surface,
    cardSurface: surface,
    mutedSurface: trackInactive,
    chipFill: trackInactive,
    subtleFill: controlFill,
    border: ReaderPanelStyle.outline(theme),
    divider: withAlpha(textColor, 0.08),
    primaryText: textColor,
    secondaryText: legible(dimmed, isNight ? surface : trackInactive),
  };
  return {
    ...paletteProperties(palette),
    '--control-fill': cssColor(controlFill),
    '--on-control': cssColor(legible(dimmed, trackInactive)),
    '--track-inactive': cssColor(trackInactive),
    '--track-active': cssColor(trackActive),
    '--on-track': cssColor(legible(dimmed, trackActive)),
    '--thumb': isNight ? '#eeeff2' : '#ffffff',
    '--on-thumb': '#1b1b1b',
    '--thumb-outline': cssColor(ReaderPanelStyle.thumbOutline(theme)),
    '--raised': cssColor(raised),
    '--on-raised': cssColor(legible(textColor, raised)),
    color: cssColor(textColor),
    colorScheme: palette.brightness,
  };
}
