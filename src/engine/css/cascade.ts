import { childElements, words } from '../dom/markup.ts';
import type { RElement } from '../dom/node_tree.ts';
import { baseFontSize } from './css_values.ts';
import { computeStyle, initialStyle, turnSides, type ElementStyle, type SpecifiedStyle } from './element_style.ts';
import type { StyleTarget } from './selector.ts';
import { parseStyleAttribute, type Declarations, type StyleRule, type StyleSheet } from './style_sheet.ts';

/**
 * Who wins over whom; within a layer the more specific selector does, then the later rule. A style attribute stands
 * above the author's rules of its kind.
 */
const layers = { defaults: 0, author: 1, importantAuthor: 2, importantDefaults: 3 };

interface RankedRule {
  readonly selector: StyleRule['selector'];
  readonly style: SpecifiedStyle;
  readonly layer: number;
}

/** Ranks of the rules worth a try, by what an element must have. */
type Candidates = Readonly<Record<StyleRule['selector']['key']['kind'], Map<string, number[]>>>;

const maxKnown = 10_000;

/** Computes styles from one set of style sheets. Serves every section that uses the same set. */
export class Cascade {
  /** In the order in which they win. */
  private readonly _rules: RankedRule[] = [];
  private readonly _candidates = new Map<StyleTarget, Candidates>();
  /** Elements with equal rules in equal parents share one style. */
  private readonly _known = new Map<ElementStyle, Map<string, ElementStyle>>();
  private _computed = 0;
  private readonly _attributes = new Map<string, Declarations>();

  constructor(defaults: StyleSheet, sheets: readonly StyleSheet[]) {
    this._add(defaults.rules, layers.defaults, layers.importantDefaults);
    for (const sheet of sheets) this._add(sheet.rules, layers.author, layers.importantAuthor);
    // Sorting keeps the order of equals.
    this._rules.sort((a, b) => a.layer - b.layer || a.selector.specificity - b.selector.specificity);
    this._rules.forEach(({ selector: { key, target } }, rank) => {
      let candidates = this._candidates.get(target);
      if (!candidates) this._candidates.set(target, (candidates = noCandidates()));
      const index = candidates[key.kind];
      const known = index.get(key.name);
      if (known) known.push(rank);
      else index.set(key.name, [rank]);
    });
  }

  /**
   * The style around a chapter's root. The reader sets the size of the text: if the book's page has an unusual one, all
   * sizes are scaled until a plain paragraph has the usual one, so that headings keep their proportion to it.
   */
  styleAround(root: RElement): ElementStyle {
    const rem = this.styleOf(root, initialStyle).fontSize;
    const around = rem === baseFontSize ? initialStyle : { ...initialStyle, rem };
    const [body] = childElements(root, 'body');
    const page = body && this.styleOf(body, this.styleOf(root, around));
    if (!page || page.fontSize === baseFontSize) return around;
    const children: RElement[] = [];
    const parent: RElement = { ...body, children };
    children.push({ kind: 'element', tag: 'p', attributes: {}, parent, children: [], cfiIndex: 2 });
    const px = baseFontSize / this.styleOf(children[0]!, page).fontSize;
    return { ...initialStyle, fontSize: baseFontSize * px, px, rem: rem * px };
  }

  styleOf(element: RElement, parent: ElementStyle): ElementStyle {
    return this._styleBy(this._matchingRules(element, 'element'), element.attributes['style'] ?? '', parent);
  }

  /** The style of the text that the sheets write before or after an element's own; undefined when they say nothing. */
  styleOfAdded(target: 'before' | 'after', element: RElement, style: ElementStyle): ElementStyle | undefined {
    const ranks = this._matchingRules(element, target);
    return ranks.length > 0 ? this._styleBy(ranks, '', style) : undefined;
  }

  private _styleBy(ranks: readonly number[], attribute: string, parent: ElementStyle): ElementStyle {
    const key = `${ranks.join()};${attribute}`;
    let siblings = this._known.get(parent);
    if (!siblings) this._known.set(parent, (siblings = new Map()));
    const known = siblings.get(key);
    if (known) return known;
    // Some converters give every element a style attribute of its own.
    if (++this._computed % maxKnown === 0) this._known.clear();
    const style = this._compute(ranks, attribute, parent);
    siblings.set(key, style);
    return style;
  }

  private _add(rules: readonly StyleRule[], layer: number, importantLayer: number): void {
    for (const { selector, normal, important } of rules) {
      if (normal) this._rules.push({ selector, style: normal, layer });
      if (important) this._rules.push({ selector, style: important, layer: importantLayer });
    }
  }

  private _matchingRules(element: RElement, target: StyleTarget): number[] {
    const candidates = this._candidates.get(target);
    const { attributes } = element;
    const found: number[] = [];
    if (!candidates) return found;
    this._try(candidates.any.get(''), element, found);
    this._try(candidates.tag.get(element.tag), element, found);
    for (const name in attributes) {
      this._try(candidates.attribute.get(name), element, found);
      const value = attributes[name]!;
      if (name === 'id') this._try(candidates.id.get(value), element, found);
      else if (name === 'class') {
        for (const part of words(value)) this._try(candidates.class.get(part), element, found);
      }
    }
    return found.length > 1 ? found.sort((a, b) => a - b) : found;
  }

  private _try(ranks: readonly number[] | undefined, element: RElement, found: number[]): void {
    if (ranks) for (const rank of ranks) if (this._rules[rank]!.selector.matches(element)) found.push(rank);
  }

  private _compute(ranks: readonly number[], attribute: string, parent: ElementStyle): ElementStyle {
    const rules = ranks.map((rank) => this._rules[rank]!);
    const own = attribute === '' ? undefined : this._attributeStyle(attribute);
    const stylesOf = (layer: number) => rules.filter((rule) => rule.layer === layer).map((rule) => rule.style);
    const book: SpecifiedStyle = Object.assign(
      {},
      ...stylesOf(layers.author),
      own?.normal,
      ...stylesOf(layers.importantAuthor),
      own?.important,
    );
    const { vertical } = book.vertical === undefined ? parent : computeStyle(book, parent);
    return computeStyle(
      Object.assign(
        {},
        ...stylesOf(layers.defaults),
        vertical ? turnSides(book) : book,
        ...stylesOf(layers.importantDefaults),
      ),
      parent,
    );
  }

  private _attributeStyle(text: string): Declarations {
    let known = this._attributes.get(text);
    if (!known) {
      if (this._attributes.size >= maxKnown) this._attributes.clear();
      this._attributes.set(text, (known = parseStyleAttribute(text)));
    }
    return known;
  }
}

function noCandidates(): Candidates {
  return { id: new Map(), class: new Map(), tag: new Map(), attribute: new Map(), any: new Map() };
}
