import type { Page } from '@playwright/test';
import { type Color, contrastRatio } from '../../src/common/color.ts';
import { AppPalette } from '../../src/ui/palette.ts';

const unnamed =
  /^\s*- (button|link|textbox|searchbox|checkbox|radio|switch|slider|combobox|tab|menuitem|dialog)(?= \[|:|$)/gm;

/**
 * What would keep somebody from using the screen: controls without a name, whatever reaches beyond its sides, and texts
 * that hardly stand out.
 */
export async function barriersOn(page: Page): Promise<string[]> {
  const screen = page.locator('[data-route]:not([inert]), body').last();
  const [tree, tooWide, texts] = await Promise.all([
    screen.ariaSnapshot(),
    screen.evaluate(overflowsOf),
    screen.evaluate(colorsOfTexts),
  ]);
  return [
    ...[...tree.matchAll(unnamed)].map(([, role]) => `${role} without a name`),
    ...tooWide,
    ...texts.filter(isFaint).map(({ text }) => `faint: ${text}`),
  ];
}

/** A column that scrolls must not also cut or scroll to the side; rows that are meant to do so scroll that way only. */
function overflowsOf(screen: Element): string[] {
  return [screen, ...screen.querySelectorAll('*')]
    .filter((box) => box.scrollWidth > box.clientWidth + 1 && getComputedStyle(box).overflowY === 'auto')
    .filter((box) => box.checkVisibility({ visibilityProperty: true }))
    .map((box) => `too wide: ${box.closest('[data-testid]')?.getAttribute('data-testid')}`);
}

interface ColoredText {
  readonly text: string;
  readonly ink: Color;
  readonly ground: Color;
}

/** Labels on the brand's own blue look as the brand does. */
function isFaint({ ink, ground }: ColoredText): boolean {
  return contrastRatio(ink, ground) < 4.5 && ground !== AppPalette.light.brand;
}

/** Leaves out single signs, such as the coloured ranks; what is disabled or see-through; and what lies on a picture. */
function colorsOfTexts(screen: Element): ColoredText[] {
  const pen = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!;
  const paint = (color: string): Color => {
    pen.fillStyle = color;
    pen.fillRect(0, 0, 1, 1);
    const [red, green, blue] = pen.getImageData(0, 0, 1, 1).data;
    return 0xff000000 + (red! << 16) + (green! << 8) + blue!;
  };
  const texts = [];
  for (const element of screen.querySelectorAll('*')) {
    const text = Array.from(element.childNodes, (node) => (node instanceof Text ? node.data.trim() : '')).join('');
    if (text.length < 2 || element.closest(':disabled') || !element.checkVisibility({ visibilityProperty: true }))
      continue;
    const layers = [];
    for (let layer: Element | null = element; layer; layer = layer.parentElement)
      layers.unshift(getComputedStyle(layer));
    if (layers.some(({ backgroundImage, opacity }) => backgroundImage !== 'none' || Number(opacity) < 0.9)) continue;
    const ground = layers.map(({ backgroundColor }) => paint(backgroundColor)).at(-1)!;
    const { color, fill } = layers.at(-1)!;
    texts.push({ text, ink: paint(element instanceof SVGElement ? fill : color), ground });
  }
  return texts;
}
