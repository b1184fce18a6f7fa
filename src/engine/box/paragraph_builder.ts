import type { TextStyleSpec } from '../css/computed_style.ts';
import type { ElementStyle } from '../css/element_style.ts';
import type { RText } from '../dom/node_tree.ts';
import type { InlineImage, InlineItem, InlineText, Linked } from './boxes.ts';
import { endsWithCjk, startsWithCjk } from './cjk.ts';
import { showsBlank, type WordGap } from './word_gaps.ts';

/** A run in the making: its white space may still grow or vanish with what follows. */
type Run = { -readonly [K in Exclude<keyof InlineText, 'rawOffsets'>]: InlineText[K] } & {
  rawOffsets: number[] | undefined;
};

/** A text that stands in no node, until a real one lends it its own. */
export interface GeneratedText {
  node: RText;
}

/** Text with a direction of its own inside other text: what stands around it doesn't change its order. */
export interface Isolate {
  /** The invisible sign that begins it. */
  readonly start: string;
}

const isolateEnd = '\u2069';

/** What all text directly inside one element shares. */
export interface TextContext extends Linked {
  readonly style: TextStyleSpec;
  readonly whiteSpace: ElementStyle['whiteSpace'];
  /** The outermost first. */
  readonly isolates: readonly Isolate[];
}

/** Anything but a single blank between words. */
const unevenSpace = / [ \t\n\r\f]+|[\t\n\r\f][ \t\n\r\f]*/g;

/** Gathers the content of one paragraph and collapses its white space across all runs. */
export class ParagraphBuilder {
  private readonly _items: (Run | Exclude<InlineItem, InlineText>)[] = [];
  /** Generated texts that still wait for a real one, whose node they then share. */
  private readonly _generated: GeneratedText[];
  /** Only white space since the line began: more of it vanishes. */
  private _lineStart = true;
  /** The last words on the line. */
  private _words = '';
  /** White space that shows only if something follows on the line. */
  private _space: { readonly run: Run; readonly at: number; newline: boolean } | undefined;
  /** What may part the last words from the next where there is no white space. */
  private _between: { readonly gaps: ReadonlySet<WordGap>; readonly context: TextContext } | undefined;
  private _lineDue = false;
  private readonly _isolatesOf = new Map<Run, readonly Isolate[]>();
  /** Those that the text so far is in. A line's end closes them. */
  private _isolates: readonly Isolate[] = [];

  /** `generated` is shared by all paragraphs of a section. */
  constructor(generated: GeneratedText[]) {
    this._generated = generated;
  }

  get isEmpty(): boolean {
    return this._items.length === 0;
  }

  /** The size of the last text. */
  get textSize(): number {
    const last = this._items.at(-1);
    return last?.kind === 'text' ? last.style.fontSize : 0;
  }

  addText(node: RText, context: TextContext): void {
    const run = newRun('', node, 0, context);
    if (context.isolates.length > 0) this._isolatesOf.set(run, context.isolates);
    if (context.whiteSpace === 'keep') this._addKept(run);
    else this._addCollapsed(run, context.whiteSpace === 'lines');
  }

  /** Text that stands in no node, such as a list marker. */
  addGenerated(text: string, context: TextContext): void {
    this._showSpace(text);
    this._place(this._newGenerated(text, context));
    this._words = text;
    this._lineStart = text.endsWith(' ');
  }

  addImage(image: InlineImage): void {
    this._showSpace('');
    this._place(image);
    this._words = '';
    this._lineStart = false;
  }

  addBreak(): void {
    this._space = undefined;
    this._place({ kind: 'break' });
    this._isolates = [];
    this._lineStart = true;
  }

  /** What follows stands on a line of its own. Makes no empty lines. */
  startLine(): void {
    this._space = undefined;
    this._lineStart = true;
    this._lineDue = true;
    this._isolates = [];
  }

  /** They join those that are already between the text so far and what follows on the line. */
  addGaps(gaps: readonly WordGap[], context: TextContext): void {
    if (gaps.length > 0) this._between = { gaps: new Set([...(this._between?.gaps ?? []), ...gaps]), context };
  }

  /** No white space shows between the text so far and what follows. */
  skipSpace(): void {
    this._space = undefined;
    this._lineStart = true;
  }

  /** The paragraph's items; none when there was nothing but white space. `blank` fills a line that has only a break. */
  finish(blank: TextContext): InlineItem[] {
    const last = this._items.at(-1);
    // The last line ends with the paragraph: its own break would add an empty one.
    if (last?.kind === 'break') {
      this._items.pop();
      if (!this._items.some((item) => item.kind !== 'break')) this._items.unshift(this._newGenerated('\u00a0', blank));
    }
    if (last?.kind === 'text' && last.text.endsWith('\n') && last.text.length > 1) {
      last.rawOffsets ??= identity(last.text.length);
      last.rawOffsets.pop();
      last.text = last.text.slice(0, -1);
    }
    return this._items.map((item) => (item.kind === 'text' ? closeRun(item) : item));
  }

  private _newGenerated(text: string, context: TextContext): Run {
    const run = newRun(text, noNode, -1, context);
    this._generated.push(run);
    return run;
  }

  private _addKept(run: Run): void {
    const { text } = run.node;
    // The line break after <pre> belongs to the markup.
    const start = this.isEmpty && text.startsWith('\n') ? 1 : 0;
    if (start === text.length) return;
    this._showSpace(text);
    this._append(run, start === 0 ? text : text.slice(1), start);
    this._words = text;
    this._lineStart = text.endsWith('\n');
  }

  private _addCollapsed(run: Run, keepLines: boolean): void {
    const { text } = run.node;
    let start = 0;
    while (start < text.length && isSpace(text.charCodeAt(start))) start++;
    let end = text.length;
    while (end > start && isSpace(text.charCodeAt(end - 1))) end--;

    if (start > 0) this._addSpace(run, 0, start, keepLines);
    if (start === end) return;
    let at = start;
    unevenSpace.lastIndex = start;
    for (let match = unevenSpace.exec(text); match && match.index < end; match = unevenSpace.exec(text)) {
      this._addWords(run, at, match.index);
      at = unevenSpace.lastIndex;
      this._addSpace(run, match.index, at, keepLines);
    }
    this._addWords(run, at, end);
    if (end < text.length) this._addSpace(run, end, text.length, keepLines);
  }

  private _addWords(run: Run, from: number, to: number): void {
    const words = run.node.text.slice(from, to);
    this._showSpace(words);
    this._append(run, words, from);
    this._words = words;
    this._lineStart = false;
  }

  private _addSpace(run: Run, from: number, to: number, keepLines: boolean): void {
    const space = run.node.text.slice(from, to);
    const newline = space.includes('\n');
    if (keepLines && newline) {
      this._space = undefined;
      for (let i = 0; i < space.length; i++) if (space[i] === '\n') this._append(run, '\n', from + i);
      this._lineStart = true;
    } else if (!this._lineStart) {
      this._space ??= { run, at: from, newline: false };
      this._space.newline ||= newline;
    }
  }

  /** Settles the white space before `next`. A line break between two Chinese or Japanese characters is none. */
  private _showSpace(next: string): void {
    const { _space: space, _between: between } = this;
    this._space = undefined;
    this._between = undefined;
    if (space?.newline && endsWithCjk(this._words) && startsWithCjk(next)) return;
    if (space) this._append(space.run, ' ', space.at);
    else if (between && !this._lineStart && showsBlank(this._words, between.gaps, next)) {
      this._place(this._newGenerated(' ', between.context));
    }
  }

  /** Adds text that begins at the raw offset `from`. The table of offsets is kept only once the two drift apart. */
  private _append(run: Run, text: string, from: number): void {
    if (run.text === '') {
      this._markIsolates(run);
      this._place(run);
      for (const generated of this._generated) generated.node = run.node;
      this._generated.length = 0;
    }
    if (!run.rawOffsets && from !== run.text.length) run.rawOffsets = identity(run.text.length);
    if (run.rawOffsets) for (let i = 0; i < text.length; i++) run.rawOffsets.push(from + i);
    run.text += text;
  }

  private _markIsolates(run: Run): void {
    const before = this._isolates;
    const isolates = this._isolatesOf.get(run) ?? [];
    let shared = 0;
    while (shared < before.length && before[shared] === isolates[shared]) shared++;
    const ends = isolateEnd.repeat(before.length - shared);
    const text =
      ends +
      isolates
        .slice(shared)
        .map(({ start }) => start)
        .join('');
    if (text === '') return;
    this._isolates = isolates;
    const mark: Run = { ...run, text, node: noNode, rawStart: -1 };
    this._generated.push(mark);
    this._place(mark);
  }

  private _place(item: Run | Exclude<InlineItem, InlineText>): void {
    if (this._lineDue && !this.isEmpty) this._items.push({ kind: 'break' });
    this._lineDue = false;
    this._items.push(item);
  }
}

/** Stands in until a generated text knows its neighbour. */
const noNode = undefined as unknown as RText;

function newRun(text: string, node: RText, rawStart: number, context: TextContext): Run {
  return {
    kind: 'text',
    text,
    style: context.style,
    node,
    rawStart,
    rawOffsets: undefined,
    href: context.href,
    isFootnoteRef: context.isFootnoteRef,
  };
}

/** A run covers its whole node, so that a link into dropped white space finds the text beside it. */
function closeRun(run: Run): InlineText {
  if (run.rawStart < 0) return run;
  const { length } = run.node.text;
  if (!run.rawOffsets && run.text.length === length) return run;
  run.rawOffsets ??= identity(run.text.length);
  run.rawOffsets[0] = 0;
  run.rawOffsets.push(length);
  return run;
}

function identity(length: number): number[] {
  return Array.from({ length }, (_, i) => i);
}

function isSpace(code: number): boolean {
  return code === 32 || (code >= 9 && code <= 13 && code !== 11);
}
