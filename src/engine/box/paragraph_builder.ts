import type { TextStyleSpec } from '../css/computed_style.ts';
import type { RText } from '../dom/node_tree.ts';
import type { InlineImage, InlineItem, InlineText } from './boxes.ts';

type Writable<T> = { -readonly [K in keyof T]: T[K] };

/** A run in the making. Its white space may still grow or vanish with what follows. */
interface Run extends Writable<Omit<InlineText, 'rawOffsets'>> {
  rawOffsets: number[] | undefined;
}

/** What all text inside one inline element shares. */
export interface TextContext {
  readonly style: TextStyleSpec;
  readonly whiteSpace: 'collapse' | 'lines' | 'keep';
  readonly href: string | undefined;
  readonly isFootnoteRef: boolean;
}

const outerSpace = /^[ \t\n\r\f]*|[ \t\n\r\f]*$/g;
/** White space that doesn't stand as it is: anything but a single blank. */
const innerSpace = / [ \t\n\r\f]+|[\t\n\r\f][ \t\n\r\f]*/g;

/** Gathers the content of one paragraph and collapses its white space across all runs. */
export class ParagraphBuilder {
  private readonly _items: (Run | Exclude<InlineItem, InlineText>)[] = [];
  /** Nothing but white space since the line began, so more of it vanishes. */
  private _lineStart = true;
  private _lastRun: Run | undefined;
  /** White space that shows only if something follows on the line. */
  private _space: { run: Run; at: number; newline: boolean } | undefined;

  addText(node: RText, context: TextContext): void {
    const run: Run = {
      kind: 'text', text: '', style: context.style, node, rawStart: 0, rawOffsets: undefined,
      href: context.href, isFootnoteRef: context.isFootnoteRef,
    };
    this._items.push(run);
    if (context.whiteSpace === 'keep') this._addKept(run, node.text);
    else this._addCollapsed(run, node.text, context.whiteSpace === 'lines');
  }

  /** Text that stands in no node, such as a list marker. */
  addGenerated(text: string, context: TextContext, node: RText): void {
    this._showSpace(text);
    const run: Run = {
      kind: 'text', text, style: context.style, node, rawStart: -1, rawOffsets: undefined,
      href: context.href, isFootnoteRef: context.isFootnoteRef,
    };
    this._items.push(run);
    this._lastRun = run;
    this._lineStart = text.endsWith(' ');
  }

  addImage(image: InlineImage): void {
    this._showSpace('');
    this._items.push(image);
    this._lastRun = undefined;
    this._lineStart = false;
  }

  addBreak(): void {
    this._space = undefined;
    this._lineStart = true;
    this._items.push({ kind: 'break' });
  }

  /** The paragraph's items; empty when there was nothing but white space. */
  finish(): InlineItem[] {
    const items: InlineItem[] = [];
    for (const item of this._items) {
      if (item.kind !== 'text') items.push(item);
      else if (item.text !== '') items.push(closeRun(item));
    }
    return items;
  }

  private _addKept(run: Run, text: string): void {
    this._showSpace(text);
    append(run, text, 0);
    this._lastRun = run;
    this._lineStart = text.endsWith('\n');
  }

  private _addCollapsed(run: Run, text: string, keepLines: boolean): void {
    const [start, end] = contentBounds(text);
    if (start > 0) this._addSpace(run, text, 0, start, keepLines);
    let at = start;
    innerSpace.lastIndex = start;
    for (let match = innerSpace.exec(text); match && match.index < end; match = innerSpace.exec(text)) {
      this._addWords(run, text, at, match.index);
      at = match.index + match[0].length;
      this._addSpace(run, text, match.index, at, keepLines);
    }
    if (at < end) this._addWords(run, text, at, end);
    if (end < text.length && end >= start) this._addSpace(run, text, end, text.length, keepLines);
  }

  private _addWords(run: Run, text: string, from: number, to: number): void {
    const words = text.slice(from, to);
    this._showSpace(words);
    append(run, words, from);
    this._lastRun = run;
    this._lineStart = false;
  }

  private _addSpace(run: Run, text: string, from: number, to: number, keepLines: boolean): void {
    const newline = text.indexOf('\n', from);
    if (keepLines && newline >= 0 && newline < to) {
      this._space = undefined;
      for (let i = newline; i < to; i++) if (text[i] === '\n') append(run, '\n', i);
      this._lineStart = true;
    } else if (!this._lineStart) {
      this._space ??= { run, at: from, newline: false };
      this._space.newline ||= newline >= 0 && newline < to;
    }
  }

  /** Settles the white space before `next`. A line break between two Chinese or Japanese characters is none. */
  private _showSpace(next: string): void {
    const space = this._space;
    this._space = undefined;
    if (!space) return;
    if (space.newline && this._lastRun && endsInCjk(this._lastRun.text) && startsWithCjk(next)) return;
    append(space.run, ' ', space.at);
  }
}

function contentBounds(text: string): [number, number] {
  outerSpace.lastIndex = 0;
  const start = outerSpace.exec(text)![0].length;
  let end = text.length;
  while (end > start && isSpace(text.charCodeAt(end - 1))) end--;
  return [start, end];
}

function isSpace(code: number): boolean {
  return code === 32 || (code >= 9 && code <= 13 && code !== 11);
}

/** Adds text that begins at the raw offset `from`. A table is kept only once the two drift apart. */
function append(run: Run, text: string, from: number): void {
  if (!run.rawOffsets && from !== run.text.length) run.rawOffsets = Array.from({ length: run.text.length }, (_, i) => i);
  if (run.rawOffsets) for (let i = 0; i < text.length; i++) run.rawOffsets.push(from + i);
  run.text += text;
}

/** A run covers its whole node, so that a link into dropped white space finds the text beside it. */
function closeRun(run: Run): InlineText {
  const length = run.node.text.length;
  if (run.rawStart < 0 || (!run.rawOffsets && run.text.length === length)) return run;
  run.rawOffsets ??= Array.from({ length: run.text.length }, (_, i) => i);
  run.rawOffsets[0] = 0;
  run.rawOffsets.push(length);
  return run;
}

const cjk = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Bopomofo}\u3000-\u303f\uff00-\uff65]/u;

function startsWithCjk(text: string): boolean {
  const code = text.codePointAt(0);
  return code !== undefined && code > 0x2e7f && cjk.test(String.fromCodePoint(code));
}

function endsInCjk(text: string): boolean {
  const last = text.charCodeAt(text.length - 1);
  if (!(last > 0x2e7f)) return false;
  return cjk.test(last >= 0xdc00 && last < 0xe000 ? text.slice(-2) : text.slice(-1));
}
