import { baseFontSize, parseLength, screenHeight, screenWidth, toPixels } from './css_values.ts';

/** Whether a media query list holds for a phone's colour screen. What isn't understood doesn't hold. */
export function matchesMedia(query: string): boolean {
  const list = query.replace(/\s+/g, ' ').trim().toLowerCase();
  return list === '' || list.split(',').some((single) => matchesOne(single.trim()));
}

function matchesOne(query: string): boolean {
  const negated = query.startsWith('not ');
  const parts = query.replace(/^(?:not|only)\s+/, '').split(/\s+and\s+/);
  return (
    parts.every((part) => (part.startsWith('(') ? matchesFeature(part) : part === 'all' || part === 'screen')) !==
    negated
  );
}

function matchesFeature(part: string): boolean {
  const match = /^\(\s*([a-z-]+)\s*(?::\s*([^)]*?)\s*)?\)$/.exec(part);
  if (!match) return false;
  const [, name, value] = match as unknown as [string, string, string | undefined];
  const bound = /^(min-|max-)?(?:device-)?(width|height)$/.exec(name);
  if (bound) {
    const length = value === undefined ? undefined : parseLength(value);
    const actual = bound[2] === 'width' ? screenWidth : screenHeight;
    if (!length) return value === undefined;
    const pixels = toPixels(length, baseFontSize, 0);
    return bound[1] === 'min-' ? actual >= pixels : bound[1] === 'max-' ? actual <= pixels : actual === pixels;
  }
  if (name === 'orientation') return value === 'portrait';
  if (name === 'color' || name === 'min-color') return value === undefined || Number(value) <= 8;
  return name === 'prefers-color-scheme' && value === 'light';
}
