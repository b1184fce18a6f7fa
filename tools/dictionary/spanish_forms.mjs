// The forms of Spanish words, by rule. The open conjugator misses many changes of the stem: those are added here.
import conjugator from 'spanish-verbs';

const simpleTenses = conjugator.validTenses.filter((tense) => !/(?<!IM)PERFECT/.test(tense));
const pronouns = ['me', 'te', 'se', 'lo', 'la', 'le', 'los', 'las', 'les', 'nos', 'os'];
const pronounPairs = ['se', 'me'].flatMap((first) => ['lo', 'la', 'le'].map((second) => first + second));
/** Whatever ends in one of these is conjugated like it: "detener", "componer". */
const models = ['tener', 'poner', 'venir', 'traer', 'hacer', 'decir', 'caer', 'salir'];
const accented = { a: 'á', e: 'é', i: 'í', í: 'í' };
const plain = (word) => word.normalize('NFD').replaceAll('\u0301', '').normalize('NFC');

/** [form, base form, whether it is only a guess] */
export function* spanishForms(entries) {
  for (const [word, translation] of entries) {
    const verb = word.replace(/se$/, '');
    if (/(^|\s)v\./.test(translation) && /[aeií]r$/.test(verb)) {
      const forms = verbForms(verb);
      for (const form of forms) yield [form, word];
      for (const form of withChangedStem(verb, forms)) yield [form, word, true];
    }
    if (/(^|\s)(n|adj)\./.test(translation)) {
      for (const form of plurals(word)) yield [form, word];
      if (translation.includes('adj.')) for (const form of adjectiveForms(word)) yield [form, word];
      else for (const form of nounForms(word)) yield [form, word, true];
    }
  }
}

function conjugate(verb) {
  const model = models.find((each) => verb.endsWith(each)) ?? verb;
  const prefix = verb.slice(0, -model.length);
  return simpleTenses.flatMap((tense) =>
    [0, 1, 2, 3, 4, 5].map((person) => prefix + conjugator.getConjugation(model, tense, person)),
  );
}

function verbForms(verb) {
  const stem = verb.slice(0, -2);
  const endsInAr = verb.endsWith('ar');
  const gerund = stem + (endsInAr ? 'ando' : /[aeo]$|[^gq]u$/.test(stem) ? 'yendo' : 'iendo');
  const participle = stem + (endsInAr ? 'ad' : /[aeo]$/.test(stem) ? 'íd' : 'id');
  const conjugated = conjugate(verb).flatMap((form) => [form, ...respelled(verb, form)]);
  const stressedGerund = gerund.replace(/([ae])ndo$/, (_, vowel) => `${accented[vowel]}ndo`);
  return [
    ...[verb, gerund, ...['o', 'a', 'os', 'as'].map((ending) => participle + ending), ...conjugated],
    ...pronouns.flatMap((pronoun) => [verb + pronoun, stressedGerund + pronoun]),
    ...pronounPairs.flatMap((pair) => [`${stem}${accented[verb.at(-2)]}r${pair}`, stressedGerund + pair]),
    // Older prose joins the pronoun to the past too: "sentóse", "habíale".
    ...conjugated.filter((form) => /(ó|ía)$/.test(form)).flatMap((form) => [`${form}se`, `${form}le`, `${form}la`]),
  ];
}

/** What the letters must do to keep their sound: "cojo" of "coger", "huyó" of "huir". */
function respelled(verb, form) {
  const stem = verb.slice(0, -2);
  if (!form.startsWith(stem)) return [];
  const ending = form.slice(stem.length);
  if (/[^gq]uir$|eer$/.test(verb) && /^i[eó]/.test(ending)) return [`${stem}y${ending.slice(1)}`];
  if (/[^gq]uir$/.test(verb) && /^[aeo]/.test(ending)) return [`${stem}y${ending}`];
  if (/g[ei]r$/.test(verb) && /^[aáo]/.test(ending)) return [`${stem.slice(0, -1)}j${ending}`];
  if (/[aeiou]c[ei]r$/.test(verb) && /^[aáo]/.test(ending)) return [`${stem.slice(0, -1)}zc${ending}`];
  return [];
}

/** No list says which verbs change their last vowel, so all get such forms: nobody taps those that don't exist. */
function* withChangedStem(verb, forms) {
  const [, head, vowel, tail] = /^(.*)([eo])([^aeiou]+|gu)$/.exec(verb.slice(0, -2)) ?? [];
  if (!vowel) return;
  for (const form of forms.filter((each) => each.startsWith(head + vowel))) {
    const rest = form.slice(head.length + 1);
    const ending = rest.slice(tail.length);
    if (/^(o|[ae][sn]?)$/.test(ending)) yield head + (vowel === 'e' ? 'ie' : 'ue') + rest;
    if (verb.endsWith('ir') && /^([aeo]|i[eéó])/.test(ending)) yield head + (vowel === 'e' ? 'i' : 'u') + rest;
  }
}

function plurals(word) {
  if (/[aeiouáéó]$/.test(word)) return [`${word}s`];
  return word.endsWith('z') ? [`${word.slice(0, -1)}ces`] : [`${word}es`, `${plain(word)}es`];
}

const feminine = (word) =>
  word.endsWith('o') ? `${word.slice(0, -1)}a` : /(or|ón|és|ín|án)$/.test(word) ? `${plain(word)}a` : undefined;
const fourForms = (stem) => ['o', 'a', 'os', 'as'].map((ending) => stem + ending);
const bareStem = (word) =>
  plain(word)
    .replace(/[aeo]$/, '')
    .replace(/c$/, 'qu')
    .replace(/g$/, 'gu');

function adjectiveForms(word) {
  const she = feminine(word) ?? word;
  return [
    she,
    ...plurals(she),
    `${she}mente`,
    ...fourForms(`${bareStem(word)}ísim`),
    ...fourForms(`${bareStem(word)}it`),
  ];
}

/** The small thing, and the woman of a trade; "puerta" is no "puerto", but has an entry of its own. */
function nounForms(word) {
  const she = word.endsWith('o') && !/(ero|stro)$/.test(word) ? undefined : feminine(word);
  const small = `${bareStem(word)}it${word.endsWith('a') ? 'a' : 'o'}`;
  return [small, `${small}s`, ...(she ? [she, `${she}s`] : [])];
}
