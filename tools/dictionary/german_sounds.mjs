// How the forms of German words sound: as their base form, but for the vowel and the ending that they change.
import { formSounds } from './text_files.mjs';

/** Spellings of one word are one: "muß", "muss"; "Rath", "Rat". */
const plain = (word) => word.toLowerCase().replaceAll('ß', 'ss').replaceAll('th', 't');

const vowels = 'aɛeɪiɔoœøʊuʏyəɐãõ';
const vowel = `(?:a[ɪʊ]|ɔʏ|[${vowels}]ː?)(?!\u032f)`;
const beginsWithVowel = new RegExp(`^([ˈˌ]?)(?=[${vowels}])`);

/** A single syllable bears no mark. */
const withoutSingleStress = (sounds) =>
  (sounds.match(new RegExp(vowel, 'g')) ?? []).length < 2 ? sounds.replace('ˈ', '') : sounds;

/** The sounds of entries come from several hands. */
export function asUsual(word, sounds) {
  // "Seher" has one syllable more than "sehr".
  const isLonger = /[hä]er(nd?)?$/.test(word) && !sounds.includes('heːɐ');
  const shortR = isLonger ? /(?<=[ːɛ])ɐ(?!\u032f|n?t?$)/g : /(?<=[ːɛ])ɐ(?!\u032f)/g;
  return withoutSingleStress(
    sounds
      .replaceAll('͡', '')
      .replace(/(?<=a[ɪʊ]|ɔ[ɪʏ])\u032f/g, '')
      .replaceAll('ɔɪ', 'ɔʏ')
      .replace(/(?<=[^ə])l?n\u0329|l\u0329n?|m\u0329/g, (end) => `ə${end.replace('\u0329', '')}`)
      .replace(/(?<=[sz])[ij](?=oːn)/g, 'i\u032f')
      .replace(shortR, 'ɐ\u032f'),
  );
}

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
  const ofEntry = (word) => (soundsOf(word) || '').split(', ')[0];
  const ofForm = (form, base) => {
    const sounds = ofEntry(base);
    if (!sounds) return undefined;
    const spelled = /^\p{Ll}/u.test(base) ? form[0].toLowerCase() + form.slice(1) : form;
    return ofLatin(spelled, sounds) ?? ofCompound(spelled, base, sounds) ?? ofSimple(plain(spelled), base, sounds);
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

/** "Motor", but "Motoren". */
function ofLatin(form, sounds) {
  const [, ending] = /[^d]or(en|innen)$/.exec(form) ?? [];
  const [, before, last] =
    new RegExp(`^([^ˌ]*?[${vowels}][^ˌ]*?)([^${vowels}ˈ]?(?:i\u032f)?oː)ɐ\u032f$`).exec(sounds) ?? [];
  return ending && before && `${before.replace(/[ˈː]/g, '')}ˈ${last}ʁ${ending === 'en' ? 'ən' : 'ɪnən'}`;
}

function ofSimple(form, base, sounds) {
  const stems = [...(irregular.get(base) ?? []), [plain(base), sounds]].flatMap(([word, its]) => stemsOf(word, its));
  const same = stems.filter(([stem]) => form.startsWith(stem));
  // "Stößt" is rather of "stoßen" than of "stieß".
  const changed = [true, false].flatMap((isMutated) => stems.flatMap((each) => withVowelOf(form, each, isMutated)));
  for (const [stem, its] of [...same, ...changed]) {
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
    // "Themen", "Konten", "Stadien", "Zentren", "Viren".
    ...without('a', 'a'),
    ...without('o', 'o'),
    ...without('on', 'ɔn'),
    ...without('um', 'ʊm'),
    ...without('us', 'ʊs'),
  ];
  // "Dunkle", "teure", "ich zweifle", "unsre".
  const shorter = stems
    .filter(([letters]) => /[^aeio]e[lnr]$/.test(letters))
    .map(([letters, its]) => [letters.replace(/e(?=.$)/, ''), its.replace(/ə(?=[ln]$)/, '').replace(/ɐ$/, 'ʁ')]);
  return [...stems, ...shorter];
}

/** The stem with another vowel, as the form has it: "Häus-er", "sprach". */
function withVowelOf(form, [stem, sounds], isMutated) {
  const [, before, was, after] = /^(.*?(?<![aeiouäöü]))([aeiouäöü]{1,2})([^aeiouäöü]*(?:e[rl]?)?)$/.exec(stem) ?? [];
  if (was === undefined || !form.startsWith(before)) return [];
  const [is] = /^[aeiouäöü]+/.exec(form.slice(before.length)) ?? [];
  if (!is || is === was || isMutated !== (unmutated[is] === was) || !form.startsWith(after, before.length + is.length))
    return [];

  const end = /e[rl]?$/.test(after) ? 'ɐ|ə.?' : '';
  const last = new RegExp(`${vowel}(?=(?:[^${vowels}]|ɐ\u032f)*(?:${end})$)`);
  const [heard] = last.exec(sounds) ?? [];
  const changed = isMutated ? mutated[heard] : otherVowel(is, after);
  if (!heard || !changed) return [];
  const its = sounds
    .replace(last, changed)
    .replace(/(?<=[aɔʊou]ː?)ç/, 'x')
    .replace(/(?<=[ɛɪiœøʏy]ː?)x/, 'ç');
  return [[before + is + after, its]];
}

function otherVowel(letters, after) {
  const isLong = letters.length > 1 || /^(.?|h.*)$/.test(after) || (/^[aä]$/.test(letters) && after === 'ch');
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
    const [letter] = /(?<![sptkcf]|ch)(?:[bdgv]|(?<![bdg])s)$/.exec(stem) ?? [];
    if (letter && /[ptksf]$/.test(its)) its = its.slice(0, -1) + voiced[letter];
  } else {
    its = its
      .replace(/[bdɡzv]$/, (sound) => voiceless[sound])
      .replace(/(?<=ː)ʁ$/, 'ɐ\u032f')
      .replace(/əʁ$/, 'ɐ');
    if (isIg) its = its.replace(/ɪk$/, 'ɪç');
    if (its.at(-1) === heard[0]) heard = heard.slice(1);
  }

  return withoutSingleStress(sounds.includes('ˈ') ? its + heard : `ˈ${its}${heard}`);
}
