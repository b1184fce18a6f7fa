const bullets: Readonly<Record<string, string>> = { disc: '•', circle: '◦', square: '▪' };
const romans: readonly [number, string][] = [
  [1000, 'm'], [900, 'cm'], [500, 'd'], [400, 'cd'], [100, 'c'], [90, 'xc'], [50, 'l'], [40, 'xl'], [10, 'x'], [9, 'ix'],
  [5, 'v'], [4, 'iv'], [1, 'i'],
];
const latin = 'abcdefghijklmnopqrstuvwxyz';
const greek = 'αβγδεζηθικλμνξοπρστυφχψω';
const digits = '〇一二三四五六七八九';

/** What stands before a list item, its blank included; empty for none. `type` is the CSS list style. */
export function listMarker(type: string, number: number): string {
  const text = /^["'](.*)["']$/.exec(type)?.[1];
  if (text !== undefined) return text;
  if (type === 'none') return '';
  const bullet = bullets[type];
  return bullet ? `${bullet} ` : counter(type, number) + (isChinese(type) ? '、' : '. ');
}

function counter(type: string, number: number): string {
  const upper = type.startsWith('upper-');
  const style = type.replace(/^(?:upper|lower)-/, '');
  let text: string | undefined;
  if (style === 'roman' && number > 0 && number < 4000) text = roman(number);
  else if ((style === 'alpha' || style === 'latin') && number > 0) text = letters(latin, number);
  else if (style === 'greek' && number > 0) text = letters(greek, number);
  else if (style === 'decimal-leading-zero' && number >= 0) text = String(number).padStart(2, '0');
  else if (isChinese(type) && number > 0 && number < 100) text = chinese(number);
  text ??= String(number);
  return upper ? text.toUpperCase() : text;
}

function isChinese(type: string): boolean {
  return /^(?:cjk-ideographic|(?:simp|trad)-chinese-informal|japanese-informal)$/.test(type);
}

function roman(number: number): string {
  let text = '';
  for (const [value, sign] of romans) {
    for (; number >= value; number -= value) text += sign;
  }
  return text;
}

/** a … z, aa, ab … */
function letters(alphabet: string, number: number): string {
  let text = '';
  for (let n = number; n > 0; n = Math.floor((n - 1) / alphabet.length)) text = alphabet[(n - 1) % alphabet.length] + text;
  return text;
}

function chinese(number: number): string {
  const tens = Math.floor(number / 10);
  const ones = number % 10;
  return (tens > 1 ? digits[tens]! : '') + (tens > 0 ? '十' : '') + (ones > 0 ? digits[ones]! : '');
}
