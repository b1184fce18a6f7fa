// Spanish verbs, conjugated. The open conjugator is asked only for those that follow no rule: for many others it
// makes forms that are other words, "sala" of "salir" and "ola" of "oler".
import conjugator from 'spanish-verbs';

const words = (text) => text.split(' ');
const withoutRule = new Set(words('ser estar ir dar saber haber'));

const withIe = new Set(
  words(
    'acertar acrecentar adquirir alentar apacentar apretar arrendar ascender asentar aserrar atender atravesar ' +
      'aventar calentar cegar cerner cerrar cimentar comenzar concertar condescender confesar contender defender ' +
      'denegar desalentar desasosegar desatender descender desconcertar desempedrar desentender desenterrar ' +
      'deshelar desmembrar despertar desplegar desterrar distender emparentar empedrar empezar encender encerrar ' +
      'encomendar enmendar ensangrentar entender enterrar entrecerrar errar escarmentar extender fregar gobernar ' +
      'heder helar hender herrar hervir incensar inquirir manifestar mentar merendar negar nevar pensar perder ' +
      'plegar precalentar quebrar querer recalentar recomendar recomenzar refregar regar remendar renegar replegar ' +
      'requebrar restregar retemblar reventar salpimentar segar sembrar sentar serrar sobreentender sobrentender ' +
      'sosegar soterrar subarrendar temblar tender tentar trascender trasegar tropezar verter',
  ),
);
const withUe = new Set(
  words(
    'acordar acostar almorzar amolar apostar aprobar asolar atronar avergonzar cocer colar colgar comprobar ' +
      'concordar condoler consolar contar costar degollar demoler demostrar denostar desaprobar descolgar descollar ' +
      'desconsolar descontar desollar despoblar disonar doler dormir encontrar escocer esforzar forzar holgar ' +
      'hollar jugar llover moler morder morir mostrar oler poblar poder probar recontar recordar recostar ' +
      'reencontrar reforzar regoldar remorder renovar repoblar reprobar resollar resonar retorcer revolar revolcar ' +
      'rodar rogar sobrevolar soldar soler soltar sonar soñar torcer tostar trastrocar trocar tronar volar volcar',
  ),
);
const withAccent = new Set(
  words(
    'ahumar aislar aliar amnistiar ampliar ansiar arriar ataviar aullar aunar aupar averiar aviar chirriar cohibir ' +
      'confiar contrariar coreografiar criar desafiar descarriar desconfiar desliar desvariar desviar embaular ' +
      'enfriar enraizar enviar espiar esquiar expiar extasiar extraviar fiar fotografiar gloriar guiar hastiar ' +
      'homogeneizar liar malcriar maullar piar porfiar prohibir prohijar radiografiar reenviar rehusar resfriar ' +
      'reunir rociar sahumar telegrafiar vaciar vanagloriar variar',
  ),
);

/** A verb's end, and what takes its place: in the stem of "yo", in the stems of past and future, in single forms. */
const irregular = [
  [/tener$/, { yo: 'teng', past: 'tuv', future: 'tendr', command: 'ten' }],
  [/poner$/, { yo: 'pong', past: 'pus', future: 'pondr', command: 'pon', participle: 'puest' }],
  [/venir$/, { yo: 'veng', past: 'vin', future: 'vendr', command: 'ven' }],
  [/(?<=[hf])acer$/, { yo: 'ag', past: 'ic', future: 'ar', command: 'az', participle: 'ech' }],
  [/(?<=ben|mal)decir$/, { yo: 'dig', past: 'dij' }],
  [/decir$/, { yo: 'dig', past: 'dij', future: 'dir', command: 'di', participle: 'dich' }],
  [/salir$/, { yo: 'salg', future: 'saldr', command: 'sal' }],
  [/valer$/, { yo: 'valg', future: 'valdr' }],
  [/traer$/, { yo: 'traig', past: 'traj' }],
  [/caer$/, { yo: 'caig' }],
  [/oír$/, { yo: 'oig' }],
  [/(?<=^|des)asir$/, { yo: 'asg' }],
  [/ducir$/, { past: 'duj' }],
  [/(?<=^|des)andar$/, { past: 'anduv' }],
  [/^caber$/, { yo: 'quep', past: 'cup', future: 'cabr' }],
  [/^poder$/, { past: 'pud', future: 'podr', gerund: 'pudiendo' }],
  [/^querer$/, { past: 'quis', future: 'querr' }],
  [/(?<=^|^pre|entre)ver$/, { yo: 've', imperfect: 've', participle: 'vist' }],
  [/olver$/, { participle: 'uelt' }],
  [/(?<=a|cu)brir$/, { participle: 'biert' }],
  [/scribir$/, { participle: 'scrit' }],
  [/^morir$/, { participle: 'muert' }],
  [/^romper$/, { participle: 'rot' }],
];

/** Each tense has its six persons; `participle` is without its last vowel. */
export function conjugate(verb) {
  const [end, given = {}] = irregular.find(([each]) => each.test(verb)) ?? [];
  const own = Object.fromEntries(Object.entries(given).map(([name, part]) => [name, verb.replace(end, part)]));
  const tenses = withoutRule.has(verb) ? listedTenses(verb) : tensesOf(verb, own);
  const [ing, ed] = verb.endsWith('ar') ? ['ando', 'ad'] : ['iendo', 'id'];
  const pastStem = tenses.past[5].slice(0, -3);
  const future = own.future ?? tenses.future?.[0].slice(0, -1) ?? verb.replace('í', 'i');
  return {
    ...tenses,
    future: words('é ás á emos éis án').map((ending) => future + ending),
    conditional: words('ía ías ía íamos íais ían').map((ending) => future + ending),
    pastSubjunctive: words('ra se re').flatMap((mark) => [
      ...['', 's', 'is', 'n'].map((ending) => pastStem + mark + ending),
      `${accented(pastStem.slice(0, -1), pastStem.at(-1))}${mark}mos`,
    ]),
    // "ten", but "detén".
    command: own.command?.replace(/(?<=..)[eo](?=n$)/, (vowel) => accented('', vowel)) ?? tenses.present[2],
    gerund: own.gerund ?? (verb === 'ir' ? 'yendo' : joined(verb, weakStem(verb), ing)),
    participle: own.participle ?? joined(verb, verb.slice(0, -2), ed),
  };
}

function listedTenses(verb) {
  const persons = (tense) => [0, 1, 2, 3, 4, 5].map((person) => conjugator.getConjugation(verb, tense, person));
  return {
    present: persons('INDICATIVE_PRESENT'),
    subjunctive: persons('SUBJUNCTIVE_PRESENT'),
    imperfect: persons('INDICATIVE_IMPERFECT'),
    past: persons('INDICATIVE_PRETERITE'),
    future: persons('INDICATIVE_FUTURE'),
  };
}

function tensesOf(verb, own) {
  const [stem, strong, weak] = [verb.slice(0, -2), stressedStem(verb), weakStem(verb)];
  const isAr = verb.endsWith('ar');
  const persons = (endings, stemOf) => words(endings).map((ending, i) => joined(verb, stemOf(i), ending));
  const whole = (start, endings) => start && words(endings).map((ending) => start + ending);
  const isEndStressed = (person) => person === 3 || person === 4;

  const presentEndings = isAr ? 'o as a amos áis an' : `o es e ${verb.endsWith('er') ? 'emos éis' : 'imos ís'} en`;
  const present = persons(presentEndings, (i) => (isEndStressed(i) ? stem : strong));
  return {
    present: own.yo ? present.with(0, `${own.yo}o`) : present,
    subjunctive:
      whole(own.yo, 'a as a amos áis an') ??
      persons(isAr ? 'e es e emos éis en' : 'a as a amos áis an', (i) => (isEndStressed(i) ? weak : strong)),
    imperfect: whole(own.imperfect ?? stem, isAr ? 'aba abas aba ábamos abais aban' : 'ía ías ía íamos íais ían'),
    past:
      whole(own.past, 'e iste o imos isteis ieron')?.map((form) => form.replace(/co$/, 'zo').replace(/jie/, 'je')) ??
      persons(isAr ? 'é aste ó amos asteis aron' : 'í iste ió imos isteis ieron', (i) => (i % 3 === 2 ? weak : stem)),
  };
}

export const accented = (before, vowel, after = '') => `${before}${vowel}\u0301${after}`.normalize();
const withLast = (stem, vowels, change) => stem.replace(new RegExp(`[${vowels}](?=[^${vowels}]*$)`), change);
/** "pedir", "seguir", "reír" */
const closesE = (verb) => /e[^aeiou]*(gu)?[ií]r$/.test(verb) && !/(ergir|gredir)$/.test(verb);

function stressedStem(verb) {
  const stem = verb.slice(0, -2);
  if (withIe.has(verb) || /(tener|venir|e(r|rn|rt|nt)ir)$/.test(verb))
    return withLast(stem, 'ei', 'ie').replace(/^ie/, 'ye');
  if (withUe.has(verb) || /(olver|mover)$/.test(verb))
    return withLast(stem, 'ou', 'ue').replace(/^ue/, 'hue').replace('gue', 'güe');
  if (withAccent.has(verb) || /[^g]uar$|eír$/.test(verb)) return withLast(weakStem(verb), 'iu', (u) => accented('', u));
  return closesE(verb) ? weakStem(verb) : stem;
}

/** As in "sintió" and "durmamos". */
function weakStem(verb) {
  const stem = verb.slice(0, -2);
  if (closesE(verb)) return withLast(stem, 'e', 'i');
  return withUe.has(verb) && verb.endsWith('ir') ? withLast(stem, 'o', 'u') : stem;
}

const soft = { c: 'qu', g: 'gu', gu: 'gü', z: 'c' };
/** "toqué" of "tocar", "averigüé" of "averiguar"; "i" does the same: "chiquito". */
export const beforeE = (stem) => stem.replace(/(c|gu?|z)$/, (end) => soft[end]);

/** What the letters must do to keep their sound: "cojo" of "coger", "huyó" of "huir". */
function joined(verb, stem, ending) {
  if (verb.endsWith('ar')) return (/^[eé]/.test(ending) ? beforeE(stem) : stem) + ending;
  const glides = /([^g]u|ü|o)[ií]r$/.test(verb);
  if (/^i[eó]/.test(ending)) {
    if (/(ñ|ll|i)$/.test(stem)) return stem + ending.slice(1);
    if (glides || /[aeo]$/.test(stem)) return `${stem}y${ending.slice(1)}`;
  }
  if (ending.startsWith('i')) return /[aeo]$/.test(stem) ? `${stem}í${ending.slice(1)}` : stem + ending;
  if (glides && /^[aáeo]/.test(ending)) return `${stem}y${ending}`;
  if (!/^[aáo]/.test(ending)) return stem + ending;
  const hard = { c: /[aeiou]c$/.test(stem) && !/^(mecer|(es)?cocer)$/.test(verb) ? 'zc' : 'z', g: 'j', gu: 'g' };
  return stem.replace(/(c|gu?)$/, (end) => hard[end]) + ending;
}

/** By their vowels: "león" has two, "pie" one. */
export const syllablesOf = (word) => [...word.matchAll(/[iuü]?[aeoáéó][iu]?|[iuíú]+/g)];

/** The spellings of a form with a pronoun joined to it. The stress stays where it was: "diga", "dígame". */
export function withPronoun(form, pronoun) {
  // "sentóse" is "sentose" in newer editions.
  const unmarked = form
    .normalize('NFD')
    .replace(/(?<=[aeo])\u0301(?=n?$)/, '')
    .normalize();
  if (/[áéíóú]/.test(form)) return [form + pronoun, unmarked + pronoun];
  const syllables = syllablesOf(form);
  if (syllables.length === 1 || !/[aeiouns]$/.test(form)) return [form + pronoun];
  const { 0: vowels, index } = syllables.at(-2);
  const at = index + vowels.search(/[aeo]|.$/);
  return [accented(form.slice(0, at), form[at], form.slice(at + 1) + pronoun)];
}
