import type { EdgeInsets } from '../../common/geometry.ts';

export type TextDirection = 'ltr' | 'rtl';
export type TextAlign = 'start' | 'end' | 'left' | 'right' | 'center' | 'justify';
export type TextTransform = 'none' | 'uppercase' | 'lowercase' | 'capitalize';

export interface Length {
  readonly value: number;
  readonly unit: 'px' | 'em' | 'rem' | 'percent';
}

/** What the book's styles say of a block. Lengths are resolved at a base of 16 px. */
export interface ComputedStyle {
  readonly fontSize: number;
  readonly textAlign: TextAlign | undefined;
  /** In em; 0 when none. */
  readonly textIndent: number;
  readonly margin: EdgeInsets;
  readonly padding: EdgeInsets;
  readonly pageBreakBefore: boolean;
  readonly pageBreakAfter: boolean;
  readonly direction: TextDirection | undefined;
}

/** What the book's styles say of a run of text. Equal styles of a section are one object. */
export interface TextStyleSpec {
  /** Already reduced for sub- and superscript. */
  readonly fontSize: number;
  /** 100 to 900. */
  readonly fontWeight: number;
  readonly italic: boolean;
  /** As written in the book; may be empty. */
  readonly fontFamilies: readonly string[];
  readonly decoration: { readonly underline: boolean; readonly overline: boolean; readonly lineThrough: boolean };
  readonly transform: TextTransform;
  /** In pixels; 0 for normal. */
  readonly letterSpacing: number;
  readonly wordSpacing: number;
  readonly isLink: boolean;
  readonly script: 'none' | 'sub' | 'super';
}
