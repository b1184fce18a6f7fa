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

/** The first meaning, without the notes in brackets; empty where there are only notes, as for "que". */
export function firstMeaning(entry: DictEntry): string {
  return partsOf(entry)
    .gloss.replace(/^……|（.*?）+/g, '')
    .split(/[；，]/, 1)[0]!;
}

/** Puts the first meaning in the place of each word. Names and others without an entry stay as they are. */
export function wordByWord(text: string, dictionary: Dictionary): string {
  const translation = text.replace(word, (found, space: string) => {
    const entry = dictionary.lookup(found);
    if (!entry) return found;
    // Chinese has no articles.
    const meaning = partsOf(entry).pos.startsWith('art.') ? '' : firstMeaning(entry);
    return meaning && meaning + space;
  });
  return `逐词：${translation}`;
}
