import type { ParagraphBox } from '../box/boxes.ts';
import { endsWithCjk, startsWithCjk } from '../box/cjk.ts';
import type { RNode } from '../dom/node_tree.ts';

/** A stretch of a paragraph that a search found. */
export interface TextMatch {
  /** In the leaf's text. */
  readonly start: number;
  readonly end: number;
  /** In the text around it as the reader sees it. */
  readonly before: string;
  readonly match: string;
  readonly after: string;
}

/** The letters that a search compares: no case, no accents, one kind of quotation mark, "fi" for "ﬁ". */
export function fold(text: string): string {
  return text
    .replace(/[\x80-\u2e7f\ufb00-\ufb06「」『』]/g, foldCharacter)
    .replace(/\s/g, ' ')
    .toLowerCase();
}

/** All letters of a paragraph that a search may find. */
export function lettersOf(paragraph: ParagraphBox): string {
  return fold(visibleText(paragraph));
}

/** Where the folded query stands in a paragraph. */
export function* findMatches(paragraph: ParagraphBox, query: string): Generator<TextMatch> {
  const folded = lettersOf(paragraph);
  let at = folded.indexOf(query);
  if (at < 0) return;

  const leafOffsets: number[] = [];
  const visible = visibleText(paragraph, leafOffsets);
  const starts = foldedStarts(visible);
  for (; at >= 0; at = folded.indexOf(query, at + query.length)) {
    const start = starts[at]!;
    // Letters printed as one all start at the same place.
    let next = at + query.length;
    while (starts[next] === starts[next - 1]) next++;
    const end = starts[next]!;
    yield {
      start: leafOffsets[start]!,
      end: leafOffsets[end - 1]! + 1,
      before: visible.slice(0, start),
      match: visible.slice(start, end),
      after: visible.slice(end),
    };
  }
}

/**
 * The paragraph without list markers and readings of ruby; a line break is a blank, but for Chinese and Japanese.
 * Fills `leafOffsets` with the place of each character in the leaf's text.
 */
function visibleText({ items }: ParagraphBox, leafOffsets?: number[]): string {
  let text = '';
  let leafOffset = 0;
  let afterBreak = false;
  // Looking at the end of a text that still grows would copy it every time.
  let last = '';
  for (const item of items) {
    const endsInGap = item.kind === 'text' && item.rawStart < 0 && item.text.endsWith(' ');
    if (item.kind === 'break' || endsInGap) afterBreak = true;
    if (item.kind !== 'text') continue;
    if (item.rawStart >= 0 && !isReading(item.node)) {
      if (afterBreak && last !== '' && !last.endsWith(' ') && !(endsWithCjk(last) && startsWithCjk(item.text))) {
        text += ' ';
        leafOffsets?.push(leafOffset);
      }
      afterBreak = false;
      text += item.text;
      last = item.text;
      if (leafOffsets) for (let i = 0; i < item.text.length; i++) leafOffsets.push(leafOffset + i);
    }
    leafOffset += item.text.length;
  }
  return text;
}

/** For each folded character, and for the end, where it stands in the text. */
function foldedStarts(text: string): number[] {
  const starts: number[] = [];
  let at = 0;
  for (const character of text) {
    for (let i = fold(character).length; i > 0; i--) starts.push(at);
    at += character.length;
  }
  starts.push(at);
  return starts;
}

const foldedCharacters = new Map<string, string>();

function foldCharacter(character: string): string {
  let folded = foldedCharacters.get(character);
  if (folded === undefined) {
    folded = character.toLowerCase();
    if (/\u00ad|\p{Script=Inherited}/u.test(character)) folded = '';
    else if (/[‘’‚‛ʼ‹›]/.test(character)) folded = "'";
    else if (/[“”„‟«»「」『』]/.test(character)) folded = '"';
    else if (/[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}]/u.test(character)) {
      folded = folded.normalize('NFKD').replace(/\p{M}/gu, '').replace('ς', 'σ');
    }
    foldedCharacters.set(character, folded);
  }
  return folded;
}

function isReading(node: RNode): boolean {
  for (let here = node.parent; here; here = here.parent) if (here.tag === 'rt') return true;
  return false;
}
