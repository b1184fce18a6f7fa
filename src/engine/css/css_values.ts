import { clamp } from '../../common/clamp.ts';
import type { Length } from './computed_style.ts';

/** The page that styles are computed for: a phone with a reader's margins. */
export const screenWidth = 390;
export const screenHeight = 844;
export const contentWidth = 336;
export const baseFontSize = 16;

const pixelsPerUnit = new Map(
  Object.entries({
    px: 1,
    pt: 4 / 3,
    pc: 16,
    in: 96,
    cm: 96 / 2.54,
    mm: 9.6 / 2.54,
    q: 2.4 / 2.54,
    vw: screenWidth / 100,
    vh: screenHeight / 100,
    vmin: screenWidth / 100,
    vmax: screenHeight / 100,
  }),
);
/** Far beyond any page. Larger ones multiply until they are no numbers any more, and their text has no place. */
export const largestValue = 1e5;
const number = /^([+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?)([a-z%]*)$/;

/** A CSS length or percentage in lower case; undefined for anything else, calculations included. */
export function parseLength(text: string): Length | undefined {
  const match = number.exec(text);
  if (!match) return undefined;
  const value = clamp(Number(match[1]), -largestValue, largestValue);
  const unit = match[2]!;
  if (unit === '') return value === 0 ? { value: 0, unit: 'px' } : undefined;
  if (unit === 'em' || unit === 'rem') return { value, unit };
  if (unit === '%') return { value, unit: 'percent' };
  if (unit === 'ex' || unit === 'ch') return { value: value / 2, unit: 'em' };
  const pixels = pixelsPerUnit.get(unit);
  return pixels === undefined ? undefined : { value: value * pixels, unit: 'px' };
}

export function toPixels(length: Length, fontSize: number, percentBase: number): number {
  switch (length.unit) {
    case 'px':
      return length.value;
    case 'em':
      return length.value * fontSize;
    case 'rem':
      return length.value * baseFontSize;
    case 'percent':
      return (length.value / 100) * percentBase;
  }
}

/** Splits at white space, or at `separator`, outside quotes and brackets. */
export function splitValue(text: string, separator?: ','): string[] {
  const parts: string[] = [];
  let part = '';
  let quote = '';
  let depth = 0;
  for (const char of text) {
    if (quote !== '') {
      if (char === quote && !part.endsWith('\\')) quote = '';
    } else if (char === '"' || char === "'") {
      quote = char;
    } else if (char === '(') {
      depth++;
    } else if (char === ')') {
      depth--;
    } else if (depth <= 0 && (separator ? char === separator : /\s/.test(char))) {
      if (part.trim() !== '') parts.push(part.trim());
      part = '';
      continue;
    }
    part += char;
  }
  if (part.trim() !== '') parts.push(part.trim());
  return parts;
}

/** The address in `url(…)` or in a quoted text. */
export function parseUrl(text: string): string | undefined {
  const match = /^\s*(?:url\(\s*)?(?:"([^"]*)"|'([^']*)'|([^\s"')]+))/i.exec(text);
  return match?.[1] ?? match?.[2] ?? match?.[3];
}
