// The rows of a pack: what is written by hand, and every form that leads to it.
import { frenchSounds } from './french_sounds.mjs';
import { asUsual, germanSounds } from './german_sounds.mjs';
import { beginsNoSentence } from './german_verbs.mjs';
import { spanishForms } from './spanish_forms.mjs';
import { packLines, seldomMeant } from './text_files.mjs';
import { frenchForms, germanForms } from './word_forms.mjs';

const formsOf = { fr: frenchForms, es: spanishForms, de: germanForms };
/** The app reads Spanish forms itself, by the few rules of that spelling: written down they would take 2 MB more. */
const soundsOf = { fr: frenchSounds, de: germanSounds };

/** [word, phonetic, translation, lemma, examples], sorted by word. */
export function packRows(lang) {
  const written = new Map(packLines(lang).map(([word, ...fields]) => [word, fields]));
  if (lang === 'de') for (const [word, fields] of written) if (fields.length > 1) fields[0] = asUsual(word, fields[0]);
  const entries = withVerbs(
    new Map([...written].filter(([, fields]) => fields.length > 1).map(([word, [, text]]) => [word, text])),
  );
  const readings = readingsOf(written, entries, formsOf[lang](entries), lang);
  const soundOf = soundsOf[lang]?.((word) => entries.has(word) && written.get(word)[0]);
  const soundsOfForm = (form, bases) => {
    const found = bases.map((base) => soundOf?.(form, base));
    if (!found.every(Boolean)) return null;
    return found.filter((sounds, i) => found.findIndex((each) => loosely(each) === loosely(sounds)) === i).join(', ');
  };

  /** Whether all that the entry shows is true of the form too. */
  const tellsOfForm = (form, base) => {
    const text = inLines(entries.get(base));
    // "Weg" may be "weg" at the start of a sentence, "Wege" may not.
    if (/^\p{Lu}/u.test(base) && knownOf(base, readings, lang).length > 1) return false;
    // "Die lieben Kinder" are dear, "sie liebte" is only of the verb.
    if (/^v\.[^]*\n(adj|num|pron)\..*（\p{Script=Latin}+）$/mu.test(text)) return false;
    return text.startsWith(lineOf(form, base, text.split('\n')));
  };

  return [...readings.keys()].sort().map((word) => {
    const own = entries.get(word);
    const known = knownOf(word, readings, lang);
    // "v. 是（ser）；去（ir）" tells of both verbs already.
    const untold = (textOf) =>
      known.filter((base) => {
        const others = known.filter((other) => other !== base);
        return base === word || !others.some((other) => textOf(other).includes(`（${base}）`));
      });
    const bases = untold((base) => entries.get(base));
    const [first, second] = bases;
    if (!second && first !== word && tellsOfForm(word, first))
      return [word, soundsOfForm(word, bases), null, first, null];
    // A row with a base form shows no translation of its own, so a word with several readings gets one text for all.
    const shown = (base) => (base === word ? inLines(own) : inBrief(entries.get(base), base, word));
    const text = untold(shown).map(shown);
    const [sounds, , en, zh] = own ? written.get(word) : [soundsOfForm(word, bases)];
    return [word, sounds, text.join('\n'), null, en ? JSON.stringify([{ en, zh }]) : null];
  });
}

/** "v. （passer） / n. m. 过去": "passé" tells all that "passer" does. What names no verb stays, for `checkRows` to find. */
function withVerbs(entries) {
  const told = (reference, verb) => {
    const lines = inLines(entries.get(verb) ?? '').split('\n');
    const line = lines.find((each) => each.startsWith('v.'));
    return line ? `${line}（${verb}）` : reference;
  };
  const withVerb = (text) => text.replace(/v\. （(\p{Script=Latin}+)）(?= \/ |$)/gu, told);
  return new Map([...entries].map(([word, text]) => [word, withVerb(text)]));
}

/** The entries that the word may stand for, those that are seldom meant last. */
function knownOf(word, readings, lang) {
  const isSeldom = (base) => seldomMeant.has(`${lang} ${base}`);
  // A word is looked up as it is written, at the start of a sentence too: "Sagen" must not hide "sagen".
  const lower = isName(word, lang) ? word : word.toLowerCase();
  const atStart = lower === word ? [] : [...(readings.get(lower) ?? [])];
  const bases = new Set([...(readings.get(word) ?? []), ...atStart.filter((base) => !beginsNoSentence(lower, base))]);
  const [first] = bases;
  // "Ein angesehener Mann" is respected, though "angesehen" is mostly of "ansehen".
  if (bases.size === 1 && first !== word && isSeldom(first)) return [...new Set([first, ...readings.get(first)])];
  return [...bases].sort((a, b) => isSeldom(a) - isSeldom(b));
}

/** Word -> the entries that it may stand for. */
function readingsOf(written, entries, forms, lang) {
  // What a list takes for a base form may be written as a form of another word.
  const entryOf = (base) => (entries.has(base) ? base : written.get(base)?.[0]);
  const readings = new Map([...written.keys()].map((word) => [word, new Set([entryOf(word)])]));
  const guesses = new Map();
  const isAdjective = (base) => entries.get(base)?.startsWith('adj.') && !seldomMeant.has(`${lang} ${base}`);
  for (const [form, base, isGuess] of forms) {
    const entry = entryOf(base);
    if (!entry || isName(entry, lang) || /\s/.test(form)) continue;
    // "Marche" may also be of "marcher", and "finale" of "final". Else what is written says it all.
    const own = entries.get(form);
    const isOfBoth = isVerb(entries.get(entry)) ? mayBeVerb(own) : mayBeAdjective(own) && isAdjective(base);
    if (written.has(form) && (isGuess || !isOfBoth)) continue;
    const known = isGuess ? guesses : readings;
    known.set(form, (known.get(form) ?? new Set()).add(entry));
  }
  // "Muss" is "müssen" at the start of a sentence, and no purée.
  const free = [...guesses].filter(([form]) => !readings.has(form.toLowerCase()));
  return new Map([...free, ...readings]);
}

/** Where nouns have no capital a word with one is a name: "París" is no form of "parir", and has none. */
export const isName = (word, lang) => /^(es|fr)$/.test(lang) && /^\p{Lu}/u.test(word);

/** Not every hand that wrote them heard the same. */
const loosely = (sounds) =>
  sounds
    .replace(/ˌ|\u032f/g, '')
    .replace(/ɑ(?!\u0303)/g, 'a')
    .replace(/ɛ(?!\u0303)/g, 'e');

const mayBeVerb = (translation) => /\b(n|adj)\./.test(translation) && !isVerb(translation);
const mayBeAdjective = (translation) => /^n\. f\.(?!.*\badj\.)/.test(translation);
const isVerb = (translation) => /(^|\s)v\./.test(translation);

/** "n. m. / n. f. 囚犯" is one line, "n. 房子 / v. 住" are two. */
const inLines = (translation) => translation.replace(/(?<![a-z]\.) \/ /g, '\n');

/** The line of the base form's entry that the form is of: "déjeuner" is a meal first, but "il déjeuna" is no meal. */
function lineOf(form, base, lines) {
  // "Sein" may be "sein" at the start of a sentence, "des Seins" is of the noun.
  const first = (/^\p{Lu}/u.test(base) && lines.find((line) => line.startsWith('n.'))) || lines[0];
  // "Déjeuners", "fière", "verlegene", "verlegner".
  const isDeclined = [base, base.replace(/er$/, 'èr'), base.replace(/en$/, 'n')].some(
    (stem) => form.startsWith(stem) && /^(s|(er|e?st)?(e[mnrs]?)?)$/.test(form.slice(stem.length)),
  );
  return (!isDeclined && lines.slice(1).find((line) => /^v\..*[^）]$/.test(line))) || first;
}

/** That line, and a verb's parted ones: "brach" is mostly half of "brach ab" or "brach auf". */
function inBrief(translation, base, form) {
  const lines = inLines(translation).split('\n');
  const parted = lines.filter((line) => line.startsWith('可分：'));
  const line = lineOf(form, base, lines);
  // "Avanzada" tells that it is of "avanzado".
  return [/^(adj|v)\. [^/]*（\p{Script=Latin}+）$/u.test(line) ? line : `${line}（${base}）`, ...parted].join('\n');
}
