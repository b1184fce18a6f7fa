import type { TextTransform } from '../css/computed_style.ts';

export interface TransformedText {
  readonly text: string;
  /** Only when the length changed: the offset in the text before, for each character and for the end. */
  readonly offsets: readonly number[] | undefined;
}

/** The first letter of each word; "Don't" is one word, and so is what follows `before` without a gap. */
const wordStart = /(?<![\p{L}\p{N}\p{M}])(?<![\p{L}\p{N}\p{M}]['’])\p{L}/gu;

/** Sets a run in capitals or small letters. `before` is the text that the run follows. */
export function transformText(text: string, transform: TextTransform, before: string): TransformedText {
  switch (transform) {
    case 'none':
      return { text, offsets: undefined };
    case 'uppercase':
      return changeCase(text, (part) => part.toUpperCase());
    case 'lowercase':
      return changeCase(text, (part) => part.toLowerCase());
    case 'capitalize': {
      const context = before.slice(-2);
      const starts = new Set(Array.from((context + text).matchAll(wordStart), ({ index }) => index - context.length));
      return changeCharacters(text, (letter, at) => (starts.has(at) ? letter.toUpperCase() : letter));
    }
  }
}

function changeCase(text: string, change: (part: string) => string): TransformedText {
  // As a whole first: some letters depend on their neighbours.
  const whole = change(text);
  return whole.length === text.length ? { text: whole, offsets: undefined } : changeCharacters(text, change);
}

function changeCharacters(text: string, change: (character: string, at: number) => string): TransformedText {
  const offsets: number[] = [];
  let changed = '';
  let at = 0;
  for (const character of text) {
    const next = change(character, at);
    for (let i = 0; i < next.length; i++) offsets.push(at + Math.min(i, character.length - 1));
    changed += next;
    at += character.length;
  }
  offsets.push(at);
  return { text: changed, offsets: changed.length === text.length ? undefined : offsets };
}
