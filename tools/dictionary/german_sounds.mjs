// How the forms of German words sound: as their base form, but for the vowel and the ending that they change.
import { formSounds } from './text_files.mjs';

/** Spellings of one word are one: "muß", "muss". */
const plain = (word) => word.toLowerCase().replaceAll('ß', 'ss');

/** The sounds of entries come from several hands. */
const asUsual = (sounds) =>
  sounds
    .replaceAll('͡', '')
    .replace(/(?<=a[ɪʊ]|ɔ[ɪʏ])\u032f/g, '')
    .replaceAll('ɔɪ', 'ɔʏ')
    .replace(/(?<=[^ə])l?n\u0329|l\u0329n?|m\u0329/g, (end) => `ə${end.replace('\u0329', '')}`)
    .replace(/(?<=ː)ɐ(?!\u032f)/g, 'ɐ\u032f');

const vowels = 'aɛeɪiɔoœøʊuʏyəɐ';
const vowel = `(?:a[ɪʊ]|ɔʏ|[${vowels}]ː?)(?!\u032f)`;
const beginsWithVowel = new RegExp(`^([ˈˌ]?)(?=[${vowels}])`);

const unmutated = { ä: 'a', ö: 'o', ü: 'u', äu: 'au' };
const mutated = { aʊ: 'ɔʏ', aː: 'ɛː', a: 'ɛ', oː: 'øː', ɔ: 'œ', uː: 'yː', ʊ: 'ʏ' };
const short = { a: 'a', ä: 'ɛ', e: 'ɛ', i: 'ɪ', o: 'ɔ', ö: 'œ', u: 'ʊ', ü: 'ʏ' };
const long = { a: 'aː', ä: 'ɛː', e: 'eː', i: 'iː', ie: 'iː', o: 'oː', ö: 'øː', u: 'uː', ü: 'yː', ei: 'aɪ' };

const voiced = { b: 'b', d: 'd', g: 'ɡ', s: 'z', v: 'v' };
const voiceless = { b: 'p', d: 't', ɡ: 'k', z: 's', v: 'f' };

/** Base form -> its irregular forms with their sounds; others are made of them: "ging", "gingen". */
const irregular = new Map();
for (const [form, sounds, base] of formSounds('de'))
  irregular.set(base, [...(irregular.get(base) ?? []), [plain(form), sounds]]);

/** `soundsOf` knows those of base forms. The answer is undefined where they can't be told. */
export function germanSounds(soundsOf) {
  const ofEntry = (word) => asUsual((soundsOf(word) || '').split(', ')[0]);
  const ofForm = (form, base) => {
    const sounds = ofEntry(base);
    if (!sounds) return undefined;
    const spelled = /^\p{Ll}/u.test(base) ? form[0].toLowerCase() + form.slice(1) : form;
    return ofCompound(spelled, base, sounds) ?? ofSimple(plain(spelled), base, sounds);
  };

  /** "Aufgemacht" is "auf" with a form of "machen", "Weingläser" one of "Glas". */
  const ofCompound = (form, base, sounds) => {
    if (!sounds.includes('ˈ')) return undefined;
    for (let at = 2; at < base.length - 2 && form.startsWith(base.slice(0, at)); at++) {
      const last = /^\p{Lu}/u.test(base) ? base[at].toUpperCase() + base.slice(at + 1) : base.slice(at);
      const its = ofEntry(last).replace('ˈ', '');
      if (!new RegExp(vowel).test(its)) continue;
      const [, first, mark, stop] = new RegExp(`^(.*${vowel}.*?)([ˈˌ]?)(ʔ?)${its}$`).exec(sounds) ?? [];
      const isStressedLater = mark && ofEntry(last).indexOf('ˈ') > 0;
      if (!first || isStressedLater || /aɪ|aʊ|ɔʏ/.test(first.at(-1) + its[0])) continue;
      const rest = form.slice(at);
      const own = rest === `zu${last}` ? `tsuˈ${stop}${its}` : ofForm(rest, last);
      if (!own) continue;
      const weaker = own.includes('ˈ') ? own.replace('ˈ', mark) : mark + own;
      return first + weaker.replace(beginsWithVowel, `$1${stop}`);
    }
    return undefined;
  };
  return ofForm;
}

function ofSimple(form, base, sounds) {
  const stems = [...(irregular.get(base) ?? []), [plain(base), sounds]].flatMap(([word, its]) => stemsOf(word, its));
  const same = stems.filter(([stem]) => form.startsWith(stem));
  for (const [stem, its] of [...same, ...stems.flatMap((each) => withVowelOf(form, each))]) {
    const found = withEnding(stem, its, form.slice(stem.length));
    if (found) return found;
  }
  if (!form.startsWith('ge') || !/^\p{Ll}.*n$/u.test(base)) return undefined;
  const rest = ofSimple(form.slice(2), base, sounds)?.replace('ˈ', '');
  return rest && `ɡəˈ${rest.replace(beginsWithVowel, 'ʔ')}`;
}

/** What its forms keep of a word: letters and sounds. */
function stemsOf(word, sounds) {
  const without = (end, heard) =>
    word.endsWith(end) && sounds.endsWith(heard) ? [[word.slice(0, -end.length), sounds.slice(0, -heard.length)]] : [];
  const infinitive = without('en', 'ən');
  const stems = [
    [word, sounds],
    ...(infinitive.length > 0 ? infinitive : without('n', 'n')),
    ...without('e', 'ə'),
    ...without('er', 'ɐ'),
    ...without('es', 'əs'),
  ];
  // "Dunkle", "ich zweifle", "unsre".
  const shorter = stems
    .filter(([letters]) => /[^aeiou]e[lnr]$/.test(letters))
    .map(([letters, its]) => [letters.replace(/e(?=.$)/, ''), its.replace(/ə(?=[ln]$)/, '').replace(/ɐ$/, 'ʁ')]);
  return [...stems, ...shorter];
}

/** The stem with another vowel, as the form has it: "Häus-er", "sprach". */
function withVowelOf(form, [stem, sounds]) {
  const [, before, was, after] = /^(.*?)([aeiouäöü]+)([^aeiouäöü]*(?:e[rl]?)?)$/.exec(stem) ?? [];
  if (was === undefined || !form.startsWith(before)) return [];
  const [is] = /^[aeiouäöü]+/.exec(form.slice(before.length)) ?? [];
  if (!is || is === was || !form.startsWith(after, before.length + is.length)) return [];

  const end = /e[rl]?$/.test(after) ? 'ɐ|ə.?' : '';
  const last = new RegExp(`${vowel}(?=(?:[^${vowels}]|ɐ\u032f)*(?:${end})$)`);
  const [heard] = last.exec(sounds) ?? [];
  const changed = unmutated[is] === was ? mutated[heard] : otherVowel(is, after);
  if (!heard || !changed) return [];
  const its = sounds
    .replace(last, changed)
    .replace(/(?<=[aɔʊou]ː?)ç/, 'x')
    .replace(/(?<=[ɛɪiœøʏy]ː?)x/, 'ç');
  return [[before + is + after, its]];
}

function otherVowel(letters, after) {
  const isLong = letters.length > 1 || /^(.?|h.*)$/.test(after) || (letters === 'a' && after === 'ch');
  return (isLong ? long : short)[letters];
}

const endings =
  /^(e?n|ens|m|(e?t?|en)(e[nmrs]?)?|e?t(e?(st|t))?|e?st|e?s|ern|nen|se[ns]?|in(nen)?|(e?nd|er|e?st)(e[nmrs]?)?)$/;

function withEnding(stem, sounds, ending) {
  if (!endings.test(ending) || (ending === 'nen' && !stem.endsWith('in'))) return undefined;
  let heard = ending
    .replace('nn', 'n')
    .replace('in', 'ɪn')
    .replace(/er(?=e)/g, 'əʁ')
    .replace(/er/g, 'ɐ')
    .replace(/e/g, 'ə')
    .replace(/d$/, 't');
  // "Ideen"
  if (heard === 'n' && sounds.endsWith('ː')) heard = 'ən';

  const isIg = /(?<!e)ig$/.test(stem);
  let its = sounds;
  if (/^[əɐɪ]/.test(heard)) {
    its = its.replace(/ɐ\u032f$/, 'ʁ').replace(/ɐ$/, 'əʁ');
    if (isIg) its = its.replace(/ɪç$/, 'ɪɡ');
    const [letter] = /(?<![sptkcf]|ch)[bdgsv]$/.exec(stem) ?? [];
    if (letter && /[ptksf]$/.test(its)) its = its.slice(0, -1) + voiced[letter];
  } else {
    its = its
      .replace(/[bdɡzv]$/, (sound) => voiceless[sound])
      .replace(/(?<=ː)ʁ$/, 'ɐ\u032f')
      .replace(/əʁ$/, 'ɐ');
    if (isIg) its = its.replace(/ɪk$/, 'ɪç');
    if (its.at(-1) === heard[0]) heard = heard.slice(1);
  }

  const whole = (its + heard).replace('ˈ', '');
  // A single syllable bears no mark.
  if ((whole.match(new RegExp(vowel, 'g')) ?? []).length < 2) return whole;
  return sounds.includes('ˈ') ? its + heard : `ˈ${whole}`;
}
