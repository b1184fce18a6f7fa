// How the forms of French words sound: from their base form, and from how the letters of both are read.
import { formSounds } from './text_files.mjs';

const V = '[aeiouyàâéèêëîïôùûüœ]';
const C = '[bcdfghjklmnpqrstvwxzç]';
/** No vowel and no double consonant comes after a nasal. */
const nasal = `(?!${V}|[nmh])`;
/** Before a vowel that is heard. */
const glides = `(?=[aouyàâéèêîôû]|i(?!l)|e(?!s?$|r(?:[aéi]|on|ez)|ment))`;

/** Of the rules that fit the place, the first counts. */
const rules = [
  ['(?<=^(?:[cdjlmnst]|qu))e$', 'ə'], // "je"
  ['(?<=^[cdlmst])es$', 'e'], // "les"
  ['(?<=[éèiïy])en(?=s?$)', 'ɛ̃'], // "bien"
  ['[iî]n(?=mes$)', 'ɛ̃'], // "vînmes"
  ['(?<=f)ai(?=s(?:ai|an|i|on))', 'ə'], // "faisait"
  ['(?<=.)es?$', ''], // "porte"
  ['(?<=^(?:am|ch|fi|div|perv))er(?=s?$)', 'ɛʁ'], // "cher"
  ['(?<=.)e[rz]s?$', 'e'], // "parler"
  ['ct(?=s?$)', 'kt'], // "correct"
  ['(?<=^[dlm])es(?=quel|dam|sieurs)', 'e'], // "lesquels"
  ['(?<=^au)x(?=quel)', ''], // "auxquels"
  ['(?<=g)uë', 'y'], // "aiguë"
  ['(?<=n)cs?$', ''], // "blanc"
  ['[bdgp]?[dtsxz]*$', ''], // "temps"
  // Vowels with what colours them.
  ['ail(?:l|(?=s?$))', 'aj'],
  ['eil(?:l|(?=s?$))', 'ɛj'],
  ['(?:œ|e|ue|œu|eu)il(?:l|(?=s?$))', 'œj'],
  ['ouil(?:l|(?=s?$))', 'uj'],
  ['(?<=[^aeou])ill', 'ij'],
  [`oi[nm]${nasal}`, 'wɛ̃'],
  [`(?:[ae]i|[iîy])(?:n${nasal}|m(?=[bp]|s?$))`, 'ɛ̃'],
  [`(?:[ae])(?:n${nasal}|m(?=[bp]))`, 'ɑ̃'],
  ['(?<=^)e(?:n(?=n)|m(?=m))', 'ɑ̃'],
  [`o(?:n${nasal}|m(?=[bp]|s?$))`, 'ɔ̃'],
  ['um(?=s?$)', 'ɔm'],
  [`u(?:n${nasal}|m(?=[bp]))`, 'œ̃'],
  [`oy(?=${V})`, 'waj'],
  [`ay(?=${V})`, 'ɛj'],
  [`uy(?=${V})`, 'ɥij'],
  ['e?au', 'o'],
  ['oê|o[iî]', 'wa'],
  [`(?<![bcdfgptv][lr])ou${glides}`, 'w'],
  ['o[uùû]', 'u'],
  [`(?:e|œ)[uû](?=e?[dtsxz]*$|s${V}|t)`, 'ø'],
  ['(?:e|œ)[uû]|œ', 'œ'],
  ['a[iî]|e[iî]|[èêë]', 'ɛ'],
  ['é', 'e'],
  ['e(?=ss|ff|ll|tt|rr|nn|mm|pp|x)', 'ɛ'],
  [`e(?=(?!ch|ph|th|gn|[bcdfgptv][lr])${C}${C}|${C}+$)`, 'ɛ'],
  ['(?<=g)e(?=[aoâô])', ''],
  [`(?<=^${C}*)e`, 'ə'],
  [`(?<=${C}${C})(?<!${V}(?:ch|ph|th|gn|ll|tt|rr|nn|mm|ss|pp|ff|cc))e`, 'ə'],
  ['e(?=[rl]i[oe])', 'ə'],
  ['e', ''],
  [`(?<![bcdfgptv][lr])(?<!q|g(?=ui))u${glides}`, 'ɥ'],
  ['[uûùü]', 'y'],
  [`(?<=[bcdfgptv][lr])i${glides}`, 'ij'],
  [`[iï]${glides}`, 'j'],
  [`y(?=${V})`, 'j'],
  ['[iîïy]', 'i'],
  ['[aàâ]', 'a'],
  [`ô|o(?=s${V}|[dtspx]*$)`, 'o'],
  ['o', 'ɔ'],
  // Consonants.
  ['(?<!s)t(?=ion)', 's'],
  ['ch', 'ʃ'],
  ['ph', 'f'],
  ['gn', 'ɲ'],
  ['gu(?=[eéèêiîy])', 'ɡ'],
  ['g(?=[eéèêiîy])', 'ʒ'],
  // "Compter", but "somptueux".
  ['(?<=[eo]m)p(?=t[eéèaâoy])', ''],
  ['cc(?=[eéèiy])', 'ks'],
  ['s?(?:c(?=[eéèêiîy])|ç)', 's'],
  ['c?qu?|c?k|cc?', 'k'],
  [`(?<=${V})s(?=${V})`, 'z'],
  [`(?<=^e)x(?=${V}|h)`, 'ɡz'],
  ['x', 'ks'],
  ['h', ''],
  ['gg?', 'ɡ'],
  ['j', 'ʒ'],
  ['rr?', 'ʁ'],
  ['ss?', 's'],
  ...[...'bdflmnptz'].map((letter) => [`${letter}+`, letter]),
  ['[vw]', 'v'],
  ['.', ''],
];
const all = new RegExp(rules.map(([letters]) => `(${letters})`).join('|'), 'g');
const soundOfRule = (_, ...found) => rules[found.findIndex((letters) => letters !== undefined)][1];
const read = (word) =>
  word
    .replace(/oe(?=[iu])/g, 'œ')
    .split('-')
    .map((part) => part.replace(all, soundOfRule))
    .join('');

const vowels = 'aeiouyɑɔəœøɛ';
const loose = (sound) => ({ ɛ: 'e', ɔ: 'o', ɑ: 'a' })[sound] ?? sound;

const irregular = new Map(formSounds('fr').map(([form, sounds, base]) => [`${form} ${base}`, sounds]));

/** `soundsOf` knows those of base forms. */
export function frenchSounds(soundsOf) {
  return (form, base) => {
    const known = irregular.get(`${form} ${base}`);
    if (known) return known;
    const found = new Set(
      soundsOf(base)
        .split(', ')
        .map((sounds) => frenchSound(form, base, sounds)),
    );
    return found.has(undefined) ? undefined : [...found].join(', ');
  };
}

/**
 * A form differs from its base form in sounds as it does in letters, and what they share is said as ever. Undefined
 * where that can't be told.
 */
function frenchSound(form, base, sounds) {
  const [spelled, after] = form.includes('-') && !base.includes('-') ? withoutPronoun(form) : [form, ''];
  // Many printers leave the accent off a capital: "Ecoute".
  const isPlain = /^\p{Lu}/u.test(form) && base[0].normalize('NFD')[0].toUpperCase() === form[0];
  const word = (isPlain ? base[0] + spelled.slice(1) : spelled).toLowerCase();
  if (word.length > 3 && (word === `${base}s` || word === `${base}x`)) return sounds + after;
  const [was, is] = [read(base.toLowerCase()), read(spelledAsSaid(word, base))];
  if (was === is) return sounds + after;
  let same = 0;
  while (same < was.length && was[same] === is[same]) same++;
  const added = is.slice(same);
  // "Contenir" is said with two syllables or three.
  const lost = [was.slice(same), was.slice(same).replace(/^ə/, '')].find((end) => sounds.endsWith(end));
  const kept = lost === undefined ? '' : sounds.slice(0, sounds.length - lost.length);
  // "Recevoir", but "reçoit".
  const stem = was[same - 1] === 'ə' ? kept : kept.replace(/ə$/, '');
  if (lost === undefined || (lost === '' && loose(stem.at(-1)) !== loose(was[same - 1])))
    return sounds === is ? sounds + after : undefined;
  // In "aimer" and "pleurer" the stem ends with other vowels than in "aime" and "pleure".
  const isClosed = !new RegExp(`[${vowels}]`).test(added);
  const isOpen = isClosed || (!added.startsWith('e') && new RegExp(`ɛ[^${vowels}\u0303]+$`).test(was.slice(0, same)));
  const last = new RegExp(`[${isClosed ? 'eəø' : 'e'}](?=([^${vowels}\u0303]+)$)`);
  const opened = (vowel, after) => (vowel !== 'ø' ? 'ɛ' : /^[ʁvlj]/.test(after) ? 'œ' : vowel);
  return (isOpen ? stem.replace(last, opened) : stem) + added + after;
}

/** "Est-il" is said in one, with the "t" that "est" alone has lost. */
function withoutPronoun(form) {
  const [verb, ...others] = form.split('-').filter((part, i) => i === 0 || part !== 't');
  const links = { d: 't', t: 't', s: 'z', z: 'z', x: 'z' };
  const link = form.includes('-t-') ? 't' : /^[aeiouy]/.test(others[0] ?? '') ? (links[verb.at(-1)] ?? '') : '';
  return [verb, link + others.map((part) => read(part).replace(/(?<=^[ʒs])ə$/, '')).join('')];
}

function spelledAsSaid(word, base) {
  // What follows is of verbs alone, but for "finement" and "bellement".
  const isAdverb = word.endsWith('èrement') || (word.endsWith('ment') && !/m(é|[ei]r)$/.test(base));
  return word
    .replace(/(?<=[tv]i)en(?=[st]$|d)/, /[tv]enir$/.test(base) ? 'ein' : 'en')
    .replace(/ent$/, (end) => (isAdverb || base.startsWith(word) ? end : 'e'))
    .replace(/(?<=t)i(?=ons$|ez$)/, 'y')
    .replace(/(?<=g)u(?=[aoâ])/, /gu(e|é|er)$/.test(base) ? '' : 'u')
    .replace(/(?<=^|[^aeiou]|ge)ai$/, 'é')
    .replace(/ers$/, 'ert')
    .replace(/^e(?=[uû])/, base === 'avoir' ? '' : 'e');
}
