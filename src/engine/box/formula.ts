import type { TextStyleSpec } from '../css/computed_style.ts';
import { childElements, plainText } from '../dom/markup.ts';
import type { RElement, RText } from '../dom/node_tree.ts';

export type Script = TextStyleSpec['script'];

/** A sign of the book's own, one that stands for what the book arranges, or the step to the next line. */
export type FormulaSign = { readonly text: RText | string; readonly script: Script } | 'newLine';

/** A formula written along the line, as one would type it: x² + (a+b)/c. */
export function formulaSigns(math: RElement): readonly FormulaSign[] {
  const writer = new FormulaWriter();
  writer.write(math);
  return writer.signs;
}

/** What follows the base of each. */
const scriptsOf: Readonly<Record<string, readonly Script[]>> = {
  msub: ['sub'],
  msup: ['super'],
  msubsup: ['sub', 'super'],
  munder: ['sub'],
  mover: ['super'],
  munderover: ['sub', 'super'],
};
const groups = new Set(['mrow', 'mstyle', 'mpadded', 'semantics']);
const unseen = new Set(['annotation', 'annotation-xml', 'mphantom']);

class FormulaWriter {
  readonly signs: FormulaSign[] = [];
  private _script: Script = 'none';

  write(element: RElement): void {
    if (unseen.has(element.tag)) return;
    const parts = partsOf(element);
    const [first, second] = parts;
    if (Object.hasOwn(scriptsOf, element.tag)) {
      this._writeAsOne(first);
      for (const [i, script] of scriptsOf[element.tag]!.entries()) this._writeScript(parts[i + 1], script);
      return;
    }
    switch (element.tag) {
      case 'mmultiscripts':
        return this._writeMultiscripts(parts);
      case 'mfrac':
        return this._writeFraction(element, first, second);
      case 'msqrt':
        this._add('√');
        return parts.length > 1 ? this._inBrackets(() => this._writeChildren(element)) : this._writeAsOne(first);
      case 'mroot':
        this._writeScript(second, 'super');
        this._add('√');
        return this._writeAsOne(first);
      case 'mfenced':
        return this._writeFenced(element, parts);
      case 'mtable':
        return this._writeApart(parts, () => this.signs.push('newLine'));
      case 'mtr':
      case 'mlabeledtr':
        return this._writeApart(parts, () => this._add(' '));
      default:
        return this._writeChildren(element);
    }
  }

  /** White space between the signs only lays out the source. */
  private _writeChildren({ children }: RElement): void {
    for (const child of children) {
      if (child.kind === 'element') this.write(child);
      else if (/[^ \t\n\r\f]/.test(child.text)) this._add(child);
    }
  }

  /** A line has one level above and one below: a script within a script is marked by a sign. */
  private _writeScript(element: RElement | undefined, script: Script): void {
    if (!element || plainText(element) === '') return;
    if (this._script !== 'none') {
      this._add(script === 'super' ? '^' : '_');
      return this._writeAsOne(element);
    }
    this._script = script;
    this.write(element);
    this._script = 'none';
  }

  private _writeMultiscripts([base, ...scripts]: readonly RElement[]): void {
    const writePairs = (pairs: readonly RElement[]) => {
      for (const [i, each] of pairs.entries()) this._writeScript(each, i % 2 === 0 ? 'sub' : 'super');
    };
    const before = scripts.findIndex(({ tag }) => tag === 'mprescripts');
    if (before >= 0) writePairs(scripts.slice(before + 1));
    this._writeAsOne(base);
    writePairs(before < 0 ? scripts : scripts.slice(0, before));
  }

  private _writeFraction(fraction: RElement, above: RElement | undefined, below: RElement | undefined): void {
    const write = () => {
      this._writeAsOne(above);
      // Without its line it is no division, but a choice of so many out of so many.
      this._add(Number.parseFloat(fraction.attributes['linethickness'] ?? '') === 0 ? ', ' : '/');
      this._writeAsOne(below);
    };
    if (hasFactorBeside(fraction)) this._inBrackets(write);
    else write();
  }

  private _writeFenced({ attributes }: RElement, parts: readonly RElement[]): void {
    const separators = [...(attributes['separators'] ?? ',').replace(/\s/g, '')];
    this._add(attributes['open'] ?? '(');
    this._writeApart(parts, (i) => this._add(separators[i] ?? separators.at(-1) ?? ''));
    this._add(attributes['close'] ?? ')');
  }

  private _writeApart(parts: readonly RElement[], between: (gap: number) => void): void {
    for (const [i, part] of parts.entries()) {
      if (i > 0) between(i - 1);
      this.write(part);
    }
  }

  private _writeAsOne(element: RElement | undefined): void {
    if (!element) return;
    if (isCompound(element)) this._inBrackets(() => this.write(element));
    else this.write(element);
  }

  private _inBrackets(write: () => void): void {
    this._add('(');
    write();
    this._add(')');
  }

  private _add(text: RText | string): void {
    if (text !== '') this.signs.push({ text, script: this._script });
  }
}

function partsOf(element: RElement): RElement[] {
  return [...childElements(element)].filter(({ tag }) => !unseen.has(tag));
}

/** Of several signs that no brackets of their own hold together. */
function isCompound(element: RElement): boolean {
  if (!groups.has(element.tag)) return element.tag === 'mfrac';
  const parts = partsOf(element);
  if (parts.length <= 1) return parts.some(isCompound);
  let depth = 0;
  return parts.some((part, i) => {
    const sign = part.tag === 'mo' ? plainText(part) : '';
    if (/^[([{]$/.test(sign)) depth++;
    if (/^[)\]}]$/.test(sign)) depth--;
    return depth <= 0 && i < parts.length - 1;
  });
}

/** Two and a half must not read "21/2". */
function hasFactorBeside(fraction: RElement): boolean {
  const { parent } = fraction;
  if (!parent || !(groups.has(parent.tag) || ['math', 'mtd', 'msqrt'].includes(parent.tag))) return false;
  const parts = partsOf(parent);
  const at = parts.indexOf(fraction);
  const isFactor = (part: RElement | undefined) =>
    part !== undefined && (part.tag !== 'mo' || /^[\u2061-\u2064]$/.test(plainText(part)));
  return isFactor(parts[at - 1]) || isFactor(parts[at + 1]);
}
