import { SaxesParser, type SaxesTagPlain } from 'saxes';
import type { Size } from '../../common/geometry.ts';
import { startsWith } from '../../common/image_size.ts';

/** Whether a file is an SVG drawing, by its name or its first tags. */
export function isSvg(path: string, bytes: Uint8Array): boolean {
  if (path.toLowerCase().endsWith('.svg')) return true;
  const head = startsWith(bytes, 0, '\xef\xbb\xbf') ? 3 : 0;
  let start = head;
  while ([0x09, 0x0a, 0x0d, 0x20].includes(bytes[start]!)) start++;
  if (bytes[start] !== 0x3c) return false;
  return new TextDecoder('latin1').decode(bytes.subarray(start, start + 4096)).includes('<svg');
}

const parsedAtOnce = 1 << 16;

/** The size that an SVG drawing states, by its measures or its view box. Undefined when it is not well formed. */
export async function readSvgSize(bytes: Uint8Array): Promise<Size | undefined> {
  let root: SaxesTagPlain | undefined;
  const parser = new SaxesParser({ position: false, xmlns: false });
  // Drawing programs declare entities of their own.
  parser.ENTITIES = new Proxy(parser.ENTITIES, { get: (known, name: string) => known[name] ?? '' });
  parser.on('opentag', (tag) => {
    root ??= tag;
  });
  const text = new TextDecoder().decode(bytes);
  try {
    for (let at = 0; at < text.length; at += parsedAtOnce) {
      if (at > 0) await new Promise((resolve) => setTimeout(resolve));
      parser.write(text.slice(at, at + parsedAtOnce));
    }
    parser.close();
  } catch {
    return undefined;
  }
  if (root?.name.replace(/^.*:/, '') !== 'svg') return undefined;
  return svgSize(root.attributes);
}

function svgSize(attributes: Readonly<Record<string, string>>): Size | undefined {
  const measure = (name: string) => Number(/^\s*(\d*\.?\d+)/.exec(attributes[name] ?? '')?.[1] ?? 0);
  const rounded = (width: number, height: number) => ({ width: Math.round(width), height: Math.round(height) });
  const width = measure('width');
  const height = measure('height');
  if (width > 0 && height > 0) return rounded(width, height);

  const box = (attributes['viewBox'] ?? '')
    .trim()
    .split(/[\s,]+/)
    .map((part) => Number(part || Number.NaN));
  const [, , boxWidth = 0, boxHeight = 0] = box;
  if (box.length !== 4 || box.some(Number.isNaN) || boxWidth <= 0 || boxHeight <= 0) return undefined;
  if (width > 0) return rounded(width, (width * boxHeight) / boxWidth);
  if (height > 0) return rounded((height * boxWidth) / boxHeight, height);
  return rounded(boxWidth, boxHeight);
}
