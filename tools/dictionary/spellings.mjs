// British spellings and their American twins.
import { sensesOf } from './sources.mjs';

const changes = [
  [/(?<=..)our/g, 'or'],
  [/(?<=...[iy])s(?=(e|ed|es|ing|er|ers|able|ation|ations|ational)$)/, 'z'],
  [/(?<=[bcgtv])re(?=s?$)/, 'er'],
  [/(?<=[aeiou])ll(?=(ed|ing|er|ers|or|ors|ous|ously|ist|en)$)/, 'l'],
];

/** Undefined for a word that has none: "tour" is no "tor", "filled" no "filed". */
export function americanTwin(word) {
  const twin = changes.reduce((spelling, [british, american]) => spelling.replace(british, american), word);
  if (twin === word) return undefined;
  // A word that the open data doesn't know under its British spelling is taken on trust in its safest ending only.
  if (sensesOf(word).length === 0) return /[iy]z(e|ation)$/.test(twin) ? twin : undefined;
  return sensesOf(word).some((sense) => sensesOf(twin).includes(sense)) ? twin : undefined;
}

/** "realise" for "realize"; the word itself where it doesn't end like that. */
export const withBritishEnding = (word) => word.replace(/(?<=...[iy])z(?=(e|ation)$)/, 's');
