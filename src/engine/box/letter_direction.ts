import type { TextDirection } from '../css/computed_style.ts';
import type { RElement } from '../dom/node_tree.ts';

/** Hebrew, Arabic and the scripts that stand between and after them in Unicode, with their presentation forms. */
const rightToLeft = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/;
const letters = /\p{L}+/gu;

/**
 * The direction of most letters in each element that has any; none at all where nothing runs from right to left.
 * Not that of the first letter: an Arabic paragraph may begin with a Latin name.
 */
export function letterDirections(root: RElement): ReadonlyMap<RElement, TextDirection> {
  const directions = new Map<RElement, TextDirection>();
  const weigh = (element: RElement): number => {
    let balance = 0;
    for (const child of element.children) balance += child.kind === 'text' ? balanceOf(child.text) : weigh(child);
    if (balance !== 0) directions.set(element, balance > 0 ? 'rtl' : 'ltr');
    return balance;
  };
  if (hasRightToLeft(root)) weigh(root);
  return directions;
}

function hasRightToLeft({ children }: RElement): boolean {
  return children.some((child) => (child.kind === 'text' ? rightToLeft.test(child.text) : hasRightToLeft(child)));
}

function balanceOf(text: string): number {
  let balance = 0;
  for (const word of text.match(letters) ?? []) balance += rightToLeft.test(word) ? word.length : -word.length;
  return balance;
}
