import { strFromU8, strToU8, unzipSync, zipSync, type Unzipped } from 'fflate';

export type Random = (below: number) => number;

/** The same numbers for the same seed. */
export function seededRandom(seed: number): Random {
  let state = seed;
  return (below) => {
    state = (state + 0x6d2b79f5) | 0;
    let t = Math.imul(state ^ (state >>> 15), 1 | state);
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t;
    return Math.floor((((t ^ (t >>> 14)) >>> 0) / 2 ** 32) * below);
  };
}

/** Breaks a book a little: the file itself, or what is packed in it. */
export function mutate(book: Uint8Array, random: Random): Uint8Array<ArrayBuffer> {
  const files = random(5) === 0 ? undefined : tryUnzip(book);
  if (!files || Object.keys(files).length === 0) return random(4) === 0 ? cut(book, random) : flip(book, random);
  for (let i = random(3); i >= 0; i--) mutateFiles(files, random);
  return zipSync(files, { level: 1 });
}

function tryUnzip(book: Uint8Array): Unzipped | undefined {
  try {
    return unzipSync(book);
  } catch {
    return undefined;
  }
}

function mutateFiles(files: Unzipped, random: Random): void {
  const names = Object.keys(files);
  // Pictures and fonts are many, and only handed on.
  const texts = names.filter((name) => /\.(x?html?|opf|ncx|xml|css|svg)$/i.test(name));
  const name = pick(texts.length > 0 ? texts : names, random);
  const content = files[name]!;
  switch (random(7)) {
    case 0:
      files[name] = flip(content, random);
      break;
    case 1:
      files[name] = cut(content, random);
      break;
    case 2: {
      const other = pick(names, random);
      [files[name], files[other]] = [files[other]!, content];
      break;
    }
    case 3:
      if (names.length > 1) delete files[name];
      break;
    case 4:
      files[name] = repeat(content, random);
      break;
    default:
      files[name] = insert(content, pick(oddities, random), random);
  }
}

const oddities = [
  '<',
  '>',
  '&',
  '"',
  ']]>',
  '<!--',
  '<![CDATA[',
  '&#x110000;',
  '&#0;',
  '&undeclared;',
  '\0',
  '\ufeff',
  '\ud800',
  '</p></div></body></html>',
  '<table><tr><td rowspan="999999999" colspan="999999999">',
  '<br/>',
  '<ruby><rt>',
  '<select><svg><p>',
  '<div>'.repeat(3000),
  '<b><i>'.repeat(500),
  '<!DOCTYPE a [<!ENTITY a "&b;&b;"><!ENTITY b "&a;&a;">]>&a;',
  '<ol start="-99999999999999999999" reversed="">',
  '<img src="../../../../etc/passwd" width="1e999"/>',
  '<base href="http://x/"/>',
  ' style="margin:1e99em;font:bold 1px/0 x;text-indent:calc(1px" ',
  '{',
  '}',
  '/*',
  '@import "core.css";',
  '@media{@media{',
  ':not(:not(*)) > * ~ * + *::before{',
  'a,'.repeat(2000),
  '\\',
  '%',
  '%zz#',
  ' properties="nav" ',
  ' linear="no" ',
];

function pick<T>(values: readonly T[], random: Random): T {
  return values[random(values.length)]!;
}

function flip(bytes: Uint8Array, random: Random): Uint8Array<ArrayBuffer> {
  const result = new Uint8Array(bytes);
  for (let i = random(20); i >= 0 && result.length > 0; i--) result[random(result.length)] = random(256);
  return result;
}

/** Takes a piece out of the middle, or all from there on. */
function cut(bytes: Uint8Array, random: Random): Uint8Array<ArrayBuffer> {
  const start = random(bytes.length);
  const end = random(2) === 0 ? bytes.length : start + random(bytes.length - start);
  return new Uint8Array([...bytes.subarray(0, start), ...bytes.subarray(end)]);
}

function repeat(bytes: Uint8Array, random: Random): Uint8Array<ArrayBuffer> {
  const start = random(bytes.length);
  const piece = bytes.subarray(start, start + 1 + random(2000));
  const times = 1 + random(Math.min(1 << 20, 40 * bytes.length) / piece.length);
  const result = new Uint8Array(bytes.length + piece.length * times);
  result.set(bytes.subarray(0, start));
  for (let i = 0; i < times; i++) result.set(piece, start + i * piece.length);
  result.set(bytes.subarray(start), start + piece.length * times);
  return result;
}

function insert(bytes: Uint8Array, text: string, random: Random): Uint8Array<ArrayBuffer> {
  const content = strFromU8(bytes, true);
  // Behind the end of a tag most of the time: elsewhere it mostly makes a text of the rest.
  const at = random(3) === 0 ? random(content.length) : content.indexOf('>', random(content.length)) + 1;
  const head = bytes.subarray(0, at);
  return new Uint8Array([...head, ...strToU8(text), ...bytes.subarray(at)]);
}
