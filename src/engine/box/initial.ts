import { descendants, type RElement } from '../dom/node_tree.ts';

/** A letter in a box of its own, first in its paragraph. It begins a word, or names an answer to choose. */
export interface Initial {
  readonly letter: string;
  readonly size: number;
}

/** Perhaps with a quotation mark or an apostrophe. */
export function isInitial(element: RElement): boolean {
  let text = '';
  for (const node of descendants(element)) {
    if (node.kind === 'text') text += node.text.trim();
    if (text.length > 6) return false;
  }
  return /^[^\p{L}\p{N}]{0,2}\p{L}\p{M}*['’]?$/u.test(text);
}

/** After its first letter, no word goes on with a capital letter and small ones. */
export function beginsAnew(text: string): boolean {
  return /^\p{Lu}\p{Ll}/u.test(text);
}

/** Whether a text with a place of its own is the rest of the word, on a page where each piece has one. */
export function isRestOf({ letter }: Initial, text: string): boolean {
  const isWord = letter === 'A' || letter === 'I';
  return !isWord && !beginsAnew(text);
}
