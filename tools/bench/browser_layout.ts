import regularUrl from '../../assets/fonts/noto_serif_400.woff2?url';
import italicUrl from '../../assets/fonts/noto_serif_400_italic.woff2?url';
import boldUrl from '../../assets/fonts/noto_serif_700.woff2?url';
import type { InlineText, ParagraphBox } from '../../src/engine/box/boxes.ts';
import type { LayoutSpec } from '../../src/engine/layout/layout_spec.ts';

/** The browser's own engine at the same paragraphs, with the same fonts, sizes and width. */

export async function loadBrowserFonts(): Promise<void> {
  const faces = [
    new FontFace('Noto Serif', `url(${regularUrl})`),
    new FontFace('Noto Serif', `url(${italicUrl})`, { style: 'italic' }),
    new FontFace('Noto Serif', `url(${boldUrl})`, { weight: '700' }),
  ];
  for (const face of faces) document.fonts.add(await face.load());
}

/** Each paragraph by itself, as a reader does that lays out as it goes. */
export function layOutOneByOne(boxes: readonly ParagraphBox[], spec: LayoutSpec): void {
  const column = newColumn(spec);
  for (const box of boxes) {
    const element = elementOf(box);
    column.append(element);
    void element.offsetHeight;
    element.remove();
  }
  column.remove();
}

export function layOutAtOnce(boxes: readonly ParagraphBox[], spec: LayoutSpec): void {
  const column = newColumn(spec);
  column.append(...boxes.map(elementOf));
  void column.offsetHeight;
  column.remove();
}

function newColumn({ contentWidth, fontSize, lineHeight }: LayoutSpec): HTMLElement {
  const column = document.createElement('div');
  column.style.cssText = `width:${contentWidth}px;font:${fontSize}px/${lineHeight} "Noto Serif"`;
  document.body.append(column);
  return column;
}

function elementOf({ element, style, items }: ParagraphBox): HTMLElement {
  const block = document.createElement('div');
  if (element.tag === 'p') block.style.textIndent = '2em';
  else block.style.fontSize = `${style.fontSize / 16}em`;
  for (const item of items) {
    if (item.kind === 'break') block.append(document.createElement('br'));
    if (item.kind === 'text') block.append(isPlain(item) ? item.text : spanOf(item));
  }
  return block;
}

function isPlain({ style }: InlineText): boolean {
  return style.fontWeight === 400 && !style.italic && !style.isLink && style.script === 'none';
}

function spanOf({ text, style }: InlineText): HTMLElement {
  const span = document.createElement('span');
  span.textContent = text;
  span.style.cssText = `font-weight:${style.fontWeight};font-style:${style.italic ? 'italic' : 'normal'}`;
  if (style.script !== 'none') span.style.cssText += `;font-size:75%;line-height:0;vertical-align:${style.script}`;
  return span;
}
