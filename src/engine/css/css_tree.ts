import type { parse, string } from 'css-tree';
// The library types only its main entry, which is four times the size.
// @ts-expect-error
import parser from 'css-tree/parser';
// @ts-expect-error
import { string as strings } from 'css-tree/utils';

export const parseCss = parser as typeof parse;

export function unquote(text: string): string {
  return /^(["']).*\1$/s.test(text) ? (strings as typeof string).decode(text) : text;
}
