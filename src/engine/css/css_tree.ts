import type { parse, string } from 'css-tree';
// The library types only its main entry, which is four times the size.
// @ts-expect-error
import parser from 'css-tree/parser';
// @ts-expect-error
import { TokenStream } from 'css-tree/tokenizer';
// @ts-expect-error
import { string as strings } from 'css-tree/utils';

/** Of the library's stream of tokens what is mended below. */
interface Tokens {
  offsetAndType: Uint32Array | null;
  tokenCount: number;
  setSource(...parts: unknown[]): void;
}

// Each text writes its tokens over those of the one before. After a bracket too many the library takes what is left of
// them for this text's own, and may never end.
const tokens = (TokenStream as { prototype: Tokens }).prototype;
const { setSource } = tokens;
tokens.setSource = function (...parts) {
  this.offsetAndType?.fill(0, 0, this.tokenCount + 1);
  setSource.apply(this, parts);
};

export const parseCss = parser as typeof parse;

export function unquote(text: string): string {
  return /^(["']).*\1$/s.test(text) ? (strings as typeof string).decode(text) : text;
}
