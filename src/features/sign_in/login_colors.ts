import { type AppColors, AppPalette } from '../../ui/palette.ts';

/** Always light, like the carrier's page that may lie over it. */
export const loginColors: AppColors = {
  ...AppPalette.light,
  accent: 0xff1261b7,
  accentText: 0xff1261b7,
  primary: AppPalette.light.brand,
  pageBackground: 0xffffffff,
  mutedSurface: 0xfff5f6f8,
  primaryText: 0xff202124,
  danger: 0xffd92f35,
  scrim: 0x61000000,
};
