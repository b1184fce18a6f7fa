import type { DictEntry } from '../src/dict/dict_entry.ts';
import type { Dictionary } from '../src/dict/thread/dictionary.ts';

/** With the space behind it, which goes when the word does. */
const word = /[\p{L}\p{M}]+(?:['’-][\p{L}\p{M}]+)*( ?)/gu;

export function wordsOf(text: string): string[] {
  return (text.match(word) ?? []).map((found) => found.trim());
}

/** Part of speech and meanings, from an entry's first line: "adj. / n. m. 小的；矮小的". */
export function partsOf({ translation }: DictEntry): { readonly pos: string; readonly gloss: string } {
  const [, pos = '', gloss = ''] = /^((?:[a-z]+\. (?:[/&] )?)*)(.*)/.exec(translation)!;
  return { pos: pos.trim(), gloss };
}

/** Without the notes in brackets, unless there is nothing else: "……点钟；（o'clock）", "（引导从句）". */
export function firstMeaning(entry: DictEntry): string {
  const { gloss } = partsOf(entry);
  // "Fracht 货物；运费 + Wagen 汽车" is of a German compound.
  const meanings = gloss.split(/ \+ (?![^（]*）)/).map((part) => {
    const bare = part.replace(/^[\p{Script=Latin}-]+ /u, '').replace(/（.*?）+/g, '');
    return bare.replace(/^……/, '').split(/[；，]/, 1)[0]!;
  });
  return meanings.join('+') || gloss.split('；', 1)[0]!;
}

/** Puts the first meaning in the place of each word. Names and others without an entry stay as they are. */
export function wordByWord(text: string, dictionary: Dictionary): string {
  const translation = text.replace(word, (found, space: string) => {
    const entry = dictionary.lookup(found);
    if (!entry) return found;
    // Chinese has no articles, nor words for what only has notes.
    const meaning = partsOf(entry).pos.startsWith('art.') ? '' : firstMeaning(entry);
    return meaning.startsWith('（') ? '' : meaning && meaning + space;
  });
  return `逐词：${/\p{L}/u.test(translation) ? translation : text}`;
}
