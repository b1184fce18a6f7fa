import type { EdgeInsets, Size } from '../../common/geometry.ts';
import type { BookInfo } from '../book/book_info.ts';
import type { TextDirection } from '../css/computed_style.ts';
import {
  type ReaderFontFamily,
  horizontalForPage,
  lineHeightPresets,
  marginVertical,
} from '../settings/reader_options.ts';
import type { ReaderSettings } from '../settings/reader_settings.ts';

/** Raise it with any change that breaks pages otherwise: the stored page counts then start anew. */
const signatureFormat = 6;

const familiesOf: Readonly<Record<ReaderFontFamily, readonly string[]>> = {
  system: [],
  serif: ['Georgia', 'Times New Roman', 'Noto Serif', 'serif'],
  sans: ['Helvetica Neue', 'Roboto', 'Noto Sans', 'sans-serif'],
  charis: ['Charis'],
  sourceSerif: ['Source Serif 4'],
};

export interface SafeInsets {
  readonly safeTop?: number;
  readonly safeBottom?: number;
  readonly safeLeft?: number;
  readonly safeRight?: number;
}

type Fields = Omit<LayoutSpec, 'signature' | 'contentWidth' | 'contentHeight' | 'toString'>;

/** Everything that line and page breaks depend on. Equal signatures mean equal pages. */
export class LayoutSpec {
  /** Of the whole page, safe insets included. */
  declare readonly width: number;
  declare readonly height: number;
  /** Where text may go: margins and safe insets together. */
  declare readonly insets: EdgeInsets;
  declare readonly safeTop: number;
  declare readonly safeBottom: number;
  declare readonly safeLeft: number;
  declare readonly safeRight: number;
  declare readonly fontSize: number;
  /** As a multiple of the font size. */
  declare readonly lineHeight: number;
  /** The reader's choice; empty for the book's own fonts. */
  declare readonly fontFamilies: readonly string[];
  declare readonly textIndent: boolean;
  declare readonly paragraphSpacing: boolean;
  declare readonly direction: TextDirection;
  /** The book's, or the empty text. */
  declare readonly language: string;
  readonly signature: string;

  constructor(fields: Fields) {
    Object.assign(this, fields);
    this.signature = signatureOf(fields);
  }

  static fromSettings(settings: ReaderSettings, page: Size, info: BookInfo, safe: SafeInsets = {}): LayoutSpec {
    const { safeTop = 0, safeBottom = 0, safeLeft = 0, safeRight = 0 } = safe;
    const inner = {
      width: Math.max(1, page.width - safeLeft - safeRight),
      height: Math.max(1, page.height - safeTop - safeBottom),
    };
    const horizontal = horizontalForPage(settings.marginPreset, inner);
    const vertical = marginVertical(settings.marginPreset);
    return new LayoutSpec({
      width: page.width,
      height: page.height,
      insets: {
        left: horizontal + safeLeft,
        top: vertical + safeTop,
        right: horizontal + safeRight,
        bottom: vertical + safeBottom,
      },
      safeTop,
      safeBottom,
      safeLeft,
      safeRight,
      fontSize: settings.fontSize,
      lineHeight: lineHeightPresets[settings.lineHeightPreset].multiplier,
      fontFamilies: familiesOf[settings.fontFamily],
      textIndent: settings.textIndent,
      // Without either, nothing would show where a paragraph starts.
      paragraphSpacing: settings.paragraphSpacing || !settings.textIndent,
      direction: info.rtl ? 'rtl' : 'ltr',
      language: info.language,
    });
  }

  get contentWidth(): number {
    return this.width - this.insets.left - this.insets.right;
  }

  get contentHeight(): number {
    return this.height - this.insets.top - this.insets.bottom;
  }

  toString(): string {
    return `LayoutSpec(${this.signature})`;
  }
}

/** Page counts are stored under it, so its form must not change without its format number. */
function signatureOf(spec: Fields): string {
  const { insets } = spec;
  const parts: Readonly<Record<keyof Fields, unknown>> = {
    width: decimal(spec.width),
    height: decimal(spec.height),
    insets: [insets.left, insets.top, insets.right, insets.bottom].map(decimal).join(';'),
    safeTop: decimal(spec.safeTop),
    safeBottom: decimal(spec.safeBottom),
    safeLeft: decimal(spec.safeLeft),
    safeRight: decimal(spec.safeRight),
    fontSize: decimal(spec.fontSize),
    lineHeight: decimal(spec.lineHeight),
    fontFamilies: spec.fontFamilies.join('|'),
    textIndent: spec.textIndent,
    paragraphSpacing: spec.paragraphSpacing,
    direction: spec.direction,
    language: spec.language,
  };
  return [signatureFormat, ...Object.values(parts)].join(';');
}

function decimal(value: number): string {
  return Number.isInteger(value) ? `${value}.0` : String(value);
}
