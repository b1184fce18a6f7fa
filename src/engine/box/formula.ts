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
const closing = /^[\p{Pe}|‖.,;\s]+$/u;
const groups = new Set(['mrow', 'mstyle', 'mpadded', 'semantics']);
const unseen = new Set(['annotation', 'annotation-xml', 'mphantom']);

class FormulaWriter {
  readonly signs: FormulaSign[] = [];
  private _script: Script = 'none';
  /** The last of several rows ends its line too, after the brackets and scripts that close them. */
  private _isAfterRows = false;

  write(element: RElement): void {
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
        this._writeApart(parts, () => this.signs.push('newLine'));
        this._isAfterRows = parts.length > 1;
        return;
      case 'mtr':
      case 'mlabeledtr':
        return this._writeApart(parts, () => this._add(' '));
      default:
        return this._writeChildren(element);
    }
  }

  private _writeChildren(element: RElement): void {
    const parts = partsOf(element);
    let at = 0;
    for (const child of element.children) {
      if (child.kind === 'text') {
        // White space between the signs only lays out the source.
        if (/[^ \t\n\r\f]/.test(child.text)) this._add(child);
      } else if (child === parts[at]) {
        // Two and a half must not read "21/2".
        if (child.tag === 'mfrac' && (isFactor(parts[at - 1]) || isFactor(parts[at + 1]))) this._writeAsOne(child);
        else this.write(child);
        at++;
      }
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

  private _writeFraction({ attributes }: RElement, above: RElement | undefined, below: RElement | undefined): void {
    this._writeAsOne(above);
    // Without its line it is no division, but a choice of so many out of so many.
    this._add(Number.parseFloat(attributes['linethickness'] ?? '') === 0 ? ', ' : '/');
    this._writeAsOne(below);
  }

  private _writeFenced({ attributes }: RElement, parts: readonly RElement[]): void {
    const separators = [...(attributes['separators'] ?? ',').replace(/\s/g, '')];
    this._add(fence(attributes['open'] ?? '('));
    this._writeApart(parts, (i) => this._add(separators[i] ?? separators.at(-1) ?? ''));
    this._add(fence(attributes['close'] ?? ')'));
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
    if (text === '') return;
    if (this._isAfterRows && this._script === 'none' && !closing.test(typeof text === 'string' ? text : text.text)) {
      this._isAfterRows = false;
      this.signs.push('newLine');
    }
    this.signs.push({ text, script: this._script });
  }
}

/** Formulas often have the angle brackets that Unicode has given up, and the fonts with it. */
function fence(sign: string): string {
  return sign.replace('\u2329', '⟨').replace('\u232a', '⟩');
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

/** An operand, or one of the operators that don't show. */
function isFactor(part: RElement | undefined): boolean {
  return part !== undefined && (part.tag !== 'mo' || /^[\u2061-\u2064]$/.test(plainText(part)));
}
