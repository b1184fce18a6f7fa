import { type Color, cssColor, withAlpha } from '../../common/color.ts';
import type { RasterImage } from '../../skia/raster_image.ts';
import {
  type ReaderBackground,
  type ReaderThemeColor,
  type ThemeColors,
  readerThemeColors,
} from '../settings/reader_options.ts';

/** What only changes the colours of a page, never its lines. */
export class PaintSpec {
  declare readonly pageColor: Color;
  declare readonly textColor: Color;
  /** Links and marks. */
  declare readonly accentColor: Color;
  declare readonly pictureGround: Color | undefined;
  declare readonly accent60: Color;
  declare readonly accent40: Color;
  declare readonly accent18: Color;
  /** Device pixels a CSS pixel. */
  declare readonly dpr: number;
  declare readonly themeColor: ReaderThemeColor;
  declare readonly backgroundStyle: ReaderBackground;
  /** Decoded, when the style has one and it has arrived. Belongs to the backgrounds. */
  declare readonly backgroundImage: RasterImage | undefined;

  private constructor(fields: Omit<PaintSpec, 'toString'>) {
    Object.assign(this, fields);
  }

  static fromTheme(
    themeColor: ReaderThemeColor,
    dpr: number,
    background: Partial<Pick<PaintSpec, 'backgroundStyle' | 'backgroundImage'>> = {},
  ): PaintSpec {
    const { pageColor, textColor, accentColor, pictureGround }: ThemeColors = readerThemeColors[themeColor];
    return new PaintSpec({
      pageColor,
      textColor,
      accentColor,
      pictureGround,
      accent60: withAlpha(accentColor, 0.6),
      accent40: withAlpha(accentColor, 0.4),
      accent18: withAlpha(accentColor, 0.18),
      dpr,
      themeColor,
      backgroundStyle: background.backgroundStyle ?? 'plain',
      backgroundImage: background.backgroundImage,
    });
  }

  toString(): string {
    return `PaintSpec(${[this.pageColor, this.textColor, this.accentColor].map(cssColor).join('/')}, dpr=${this.dpr})`;
  }
}
