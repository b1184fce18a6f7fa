import type { Cascade } from '../css/cascade.ts';
import type { ElementStyle } from '../css/element_style.ts';
import { findElement, plainText } from '../dom/markup.ts';
import { descendants, type RElement, type RNode } from '../dom/node_tree.ts';

/**
 * Text that is there for screen readers alone. It says in words what eyes find beside it, and would stand twice. But
 * where that is a drawing, a formula or a backdrop, which the app doesn't draw, the words are all there is. So they are
 * beside the picture of a page: nobody can tap a word of that.
 */
export class UnseenText {
  private _isNeeded: boolean | undefined;
  /** What shows directly inside an element. */
  private readonly _showing = new Map<RElement, readonly RNode[]>();

  constructor(
    private readonly _root: RElement,
    private readonly _cascade: Cascade,
  ) {}

  /** `style` is the element's own, `outer` its parent's. */
  has(element: RElement, style: ElementStyle, outer: ElementStyle): boolean {
    const { parent } = element;
    if (!isOutOfSight(style) || !parent) return false;
    this._isNeeded ??=
      [...descendants(this._root)].some(isDrawing) ||
      (hasMoreThanTitle(this._root) && !this._hasText(this._root, this._cascade.styleAround(this._root)));
    return !this._isNeeded && this._showingIn(parent, outer).length > 0;
  }

  /** Whether a picture shows where there is nothing else but such text. `outer` is its parent's style. */
  isAllBeside({ parent }: RElement, outer: ElementStyle): boolean {
    if (!parent || this._showingIn(parent, outer).length > 1) return false;
    return parent.children.some((node) => {
      const style = node.kind === 'element' && plainText(node) !== '' && this._cascade.styleOf(node, outer);
      return style && style.display !== 'none' && isOutOfSight(style);
    });
  }

  private _showingIn(parent: RElement, style: ElementStyle): readonly RNode[] {
    let showing = this._showing.get(parent);
    if (!showing) {
      showing = parent.children.filter((child) => this._shows(child, style));
      this._showing.set(parent, showing);
    }
    return showing;
  }

  /** Whether any text of an element can be seen. */
  private _hasText(element: RElement, outer: ElementStyle): boolean {
    const style = this._cascade.styleOf(element, outer);
    if (style.display === 'none' || isOutOfSight(style)) return false;
    return element.children.some((child) =>
      child.kind === 'text' ? style.visible && child.text.trim() !== '' : this._hasText(child, style),
    );
  }

  private _shows(node: RNode, outer: ElementStyle): boolean {
    if (node.kind === 'text') return node.text.trim() !== '';
    const style = this._cascade.styleOf(node, outer);
    const isEmpty = plainText(node) === '' && node.tag !== 'img' && !findElement(node, 'img');
    return style.display !== 'none' && !isOutOfSight(style) && !isEmpty;
  }
}

/** A cover's title says nothing that its picture doesn't. */
function hasMoreThanTitle({ tag, children }: RElement): boolean {
  if (/^(?:head|h[1-6])$/.test(tag)) return false;
  return children.some((child) => (child.kind === 'text' ? child.text.trim() !== '' : hasMoreThanTitle(child)));
}

function isOutOfSight({ isPlaced, isClipped, isFarLeft, clipsOverflow, width, height }: ElementStyle): boolean {
  return isPlaced && (isClipped || isFarLeft || (clipsOverflow && isDot(width) && isDot(height)));
}

function isDot(size: ElementStyle['width']): boolean {
  return size?.unit === 'px' && size.value <= 1;
}

function isDrawing(node: RNode): boolean {
  if (node.kind === 'text') return false;
  const { tag, attributes } = node;
  const source = attributes['src'] ?? attributes['data'] ?? '';
  return tag === 'path' || tag === 'math' || /\.svg\b|^data:image\/svg/i.test(source);
}
