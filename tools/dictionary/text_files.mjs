import { readdirSync, readFileSync } from 'node:fs';

const here = (path) => new URL(path, import.meta.url);
const lines = (path) => readFileSync(here(path), 'utf8').split('\n').filter(Boolean);

/** [spellings, translation] of every line "word, other spelling: n. 意思 / v. 意思" in words/. */
export const handWritten = readdirSync(here('words'))
  .sort()
  .flatMap((name) => lines(`words/${name}`))
  .map((line) => {
    const end = line.indexOf(': ');
    return [line.slice(0, end).split(', '), line.slice(end + 2).replaceAll(' / ', '\n')];
  });

/** Words for which a synonym's translation was read and found wrong. */
export const unlikeTheirSynonyms = new Set(lines('unlike_their_synonyms.txt'));

/** "tear v": this verb is another word than the noun that the entry begins with. */
export const homographs = new Set(lines('homographs.txt'));

/**
 * "de gemacht": where a spelling may also be of another entry, that one comes first.
 * "fr laquer", "es patrio": "laquais" and "patria" are only the nouns.
 */
export const seldomMeant = new Set(lines('seldom_meant.txt'));

/** Word -> its sounds, for words that the open list lacks or gets wrong. */
export const writtenSounds = new Map(lines('sounds.txt').map((line) => line.split('\t')));

/** [sentence, translation], and the one word that it illustrates where it must not stand under its others. */
export const examples = lines('examples.txt').map((line) => line.split('\t'));

export const wordsOf = (sentence) => sentence.match(/\p{L}+(?:['-]\p{L}+)*/gu);

/** The fields of each line: word, sounds, translation, and maybe an example with its translation; or form and word. */
export const packLines = (lang) => lines(`packs/${lang}.txt`).map((line) => line.split('\t'));

/** Forms that no rule knows: the form, its sounds, and the word that it is of. */
export const formSounds = (lang) => lines(`form_sounds/${lang}.txt`).map((line) => line.split('\t'));
