export const cjk =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Bopomofo}\u3000-\u303f\uff00-\uff65]/u;

/** Whether a text begins with a Chinese or Japanese character or their punctuation. */
export function startsWithCjk(text: string): boolean {
  const code = text.codePointAt(0);
  return code !== undefined && code > 0x2e7f && cjk.test(String.fromCodePoint(code));
}

export function endsWithCjk(text: string): boolean {
  const last = text.charCodeAt(text.length - 1);
  if (!(last > 0x2e7f)) return false;
  return cjk.test(last >= 0xdc00 && last < 0xe000 ? text.slice(-2) : text.slice(-1));
}
