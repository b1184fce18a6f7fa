import { zeroInsets } from '../../common/geometry.ts';
import type { ComputedStyle, TextStyleSpec } from '../css/computed_style.ts';
import type { RElement } from '../dom/node_tree.ts';
import type { BlockBox } from './boxes.ts';
import { ParagraphBuilder } from './paragraph_builder.ts';

const blockTags = new Set(
  ('html body div p h1 h2 h3 h4 h5 h6 ul ol li dl dt dd blockquote pre section article aside nav header footer main'
    + ' figure figcaption table tbody thead tr td th hr').split(' '),
);
const hiddenTags = new Set(['head', 'script', 'style', 'template', 'rp']);

const plainStyle: ComputedStyle = {
  fontSize: 16, textAlign: undefined, textIndent: 0, margin: zeroInsets, padding: zeroInsets,
  pageBreakBefore: false, pageBreakAfter: false, direction: 'ltr',
};
const plainText: TextStyleSpec = {
  fontSize: 16, fontWeight: 400, italic: false, fontFamilies: [],
  decoration: { underline: false, overline: false, lineThrough: false },
  transform: 'none', letterSpacing: 0, wordSpacing: 0, isLink: false, script: 'none',
};

/** The block boxes of a section in document order. */
export function buildBoxes(root: RElement): BlockBox[] {
  const boxes: BlockBox[] = [];
  let leaves = 0;
  let paragraph = new ParagraphBuilder();

  const flush = (element: RElement) => {
    const items = paragraph.finish();
    paragraph = new ParagraphBuilder();
    if (items.length > 0) boxes.push({ kind: 'paragraph', element, style: plainStyle, leaf: leaves++, items });
  };
  const visit = (element: RElement, href: string | undefined) => {
    if (hiddenTags.has(element.tag)) return;
    if (element.tag === 'br') return paragraph.addBreak();
    const block = blockTags.has(element.tag);
    if (block) flush(element.parent ?? element);
    const target = element.tag === 'a' ? element.attributes['href'] ?? href : href;
    for (const child of element.children) {
      if (child.kind === 'element') visit(child, target);
      else {
        paragraph.addText(child, { style: plainText, whiteSpace: 'collapse', href: target, isFootnoteRef: false });
      }
    }
    if (block) flush(element);
  };
  visit(root, undefined);
  return boxes;
}
