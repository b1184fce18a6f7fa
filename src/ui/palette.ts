import type { Appearance, Brightness } from '../common/appearance.ts';
import { ValueNotifier } from '../common/change_notifier.ts';
import { type Color, cssColor } from '../common/color.ts';

/** The colours of the interface by what they are for. Book pages have their own. */
export interface AppColors {
  readonly brightness: Brightness;
  readonly brand: Color;
  /** Active or actionable. */
  readonly accent: Color;
  /** The accent for words: a contrast of 4.5 on the page, on cards, quiet buttons and its own tint. */
  readonly accentText: Color;
  /** The fill of the main button, from its start to its end; dark enough for its text. */
  readonly primary: Color;
  readonly primaryEnd: Color;
  readonly onPrimary: Color;
  readonly pageBackground: Color;
  /** Bars, sheets and dialogs. */
  readonly surface: Color;
  readonly cardSurface: Color;
  /** Neutral fill of quiet buttons, fields and placeholders. */
  readonly mutedSurface: Color;
  readonly chipFill: Color;
  /** Faint tint of the accent. */
  readonly subtleFill: Color;
  readonly border: Color;
  readonly divider: Color;
  readonly primaryText: Color;
  /** Also called muted. */
  readonly secondaryText: Color;
  /** Destructive actions and errors. */
  readonly danger: Color;
  /** To `danger` what `accentText` is to `accent`; also the fill under `onDanger`. */
  readonly dangerText: Color;
  readonly onDanger: Color;
  /** What charts draw beside the reading time, which has the accent. */
  readonly translations: Color;
  readonly translationsText: Color;
  readonly score: Color;
  readonly scoreText: Color;
  readonly rank1: Color;
  readonly rank2: Color;
  readonly rank3: Color;
  /** Behind sheets and dialogs. */
  readonly scrim: Color;
  readonly toast: Color;
  readonly onToast: Color;
}

const light: AppColors = {
  brightness: 'light',
  brand: 0xff1689fa,
  accent: 0xff1689fa,
  accentText: 0xff0b62c9,
  primary: 0xff1272db,
  primaryEnd: 0xff0b62c9,
  onPrimary: 0xffffffff,
  pageBackground: 0xfff4f5f7,
  surface: 0xffffffff,
  cardSurface: 0xffffffff,
  mutedSurface: 0xffebedf1,
  chipFill: 0xfff3f5f8,
  subtleFill: 0xffedf6ff,
  border: 0xffd9dee5,
  divider: 0xffe8ebef,
  primaryText: 0xff1b1b1b,
  secondaryText: 0xff68717d,
  danger: 0xffe5484d,
  dangerText: 0xffcd2930,
  onDanger: 0xffffffff,
  translations: 0xffefa84a,
  translationsText: 0xffa05c00,
  score: 0xff35b687,
  scoreText: 0xff1c7d55,
  rank1: 0xffe5484d,
  rank2: 0xfff27b35,
  rank3: 0xfff2a93b,
  scrim: 0x66000000,
  toast: 0xf0262a30,
  onToast: 0xffffffff,
};

const dark: AppColors = {
  brightness: 'dark',
  brand: 0xff83bdff,
  accent: 0xff83bdff,
  accentText: 0xff83bdff,
  primary: 0xff83bdff,
  primaryEnd: 0xff5fa8fb,
  onPrimary: 0xff0b1a2b,
  pageBackground: 0xff121416,
  surface: 0xff1a1d20,
  cardSurface: 0xff1e2125,
  mutedSurface: 0xff2a2e34,
  chipFill: 0xff282c31,
  subtleFill: 0xff1f2d3d,
  border: 0xff434a52,
  divider: 0xff2c3036,
  primaryText: 0xffe6e9ed,
  secondaryText: 0xffa6adb6,
  danger: 0xffff8a8e,
  dangerText: 0xffff8a8e,
  onDanger: 0xff2b0b0d,
  translations: 0xffefa84a,
  translationsText: 0xffefa84a,
  score: 0xff35b687,
  scoreText: 0xff35b687,
  rank1: 0xffff7a7e,
  rank2: 0xffffa05c,
  rank3: 0xffffc56a,
  scrim: 0x99000000,
  toast: 0xf0e6e9ed,
  onToast: 0xff1b1b1b,
};

const authorTints: readonly Color[] = [
  0xff1689fa, 0xff2a9d8f, 0xffe07a5f, 0xff8167d8, 0xffd1618f, 0xff4d8b5b, 0xffc58a2a, 0xff4f6d9a,
];

export const AppPalette = {
  light,
  dark,

  of(context: { readonly colors: AppColors }): AppColors {
    return context.colors;
  },

  /** The circle behind an author's picture: always the same colour for the same author. */
  authorTint(seed: string): Color {
    if (seed === '') return light.brand;
    let hash = 0;
    for (let i = 0; i < seed.length; i++) hash = (hash * 31 + seed.charCodeAt(i)) >>> 0;
    return authorTints[hash % authorTints.length]!;
  },
};

/** The circle icons of the Me tab; their fills are the same in both themes. */
export type MeIconKind = 'reading' | 'time' | 'finished' | 'notes' | 'bookmarks' | 'history' | 'translation';

export const meIconFills: Readonly<Record<MeIconKind, Color>> = {
  reading: 0xffe9f4ff,
  time: 0xfffff1d4,
  finished: 0xffa7edcd,
  notes: 0xfff7c8b0,
  bookmarks: 0xfff4cdde,
  history: 0xffd5c7f1,
  translation: 0xff83bdff,
};

export const chosenAppearance = new ValueNotifier<Appearance>('system');

/** The colours of the interface as it looks now. */
export const themeColors = new ValueNotifier<AppColors>(light);

/** Gives style sheets each colour as a custom property: `pageBackground` is `--page-background`. */
export function paletteProperties(colors: AppColors): Record<string, string> {
  const properties: Record<string, string> = {};
  for (const [role, color] of Object.entries(colors)) {
    if (typeof color !== 'number') continue;
    properties[`--${role.replace(/[A-Z0-9]/g, (c) => `-${c.toLowerCase()}`)}`] = cssColor(color);
  }
  return properties;
}
