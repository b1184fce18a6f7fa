/** What a dictionary tells of a word, or of the base form that a form leads to. */
export interface Meaning {
  readonly word: string;
  readonly lines: readonly string[];
}

export interface Part {
  /** In "rotseidenen" it stands as "seidenen", in the base form as "seiden". */
  readonly text: string;
  readonly base: string;
  /** Its entry. */
  readonly word: string;
  readonly kind: string;
  readonly senses: string;
}

/** How the line of such a word begins. */
const kinds = {
  noun: /^(?:[a-z]+\. \/ )*n\. /,
  adjective: /^(?:[a-z]+\. \/ )*adj\. /,
  verb: /^(?:[a-z]+\. \/ )*v\. /,
  quality: /^(?:adj|num)\. /,
  particle: /^(?:adv|prep)\. /,
  prefix: /^pref\. /,
};

export type Kind = keyof typeof kinds;
export type Find = (text: string, kind: Kind) => Part | undefined;
/** What may stand at the end of a word, or in its middle. */
export type LastOf = (find: Find, text: string) => Part | undefined;

/** The end of what has at least four letters. */
export const ofFour = /(?<=(?:[^\u0308]\u0308?){4})$/;

/** New words with such an end are places and families ("Kronberg"), or divided wrongly ("Verkehr-samt"). */
const neverLast =
  /^(?:(?:bach|bauer|berg|burg|dorf|furt|hausen|heim|hofe?|mann|müller|ringen|see|stein|st[aeä]dt|th?al|ton|witz)(?:ern?)?)s?$|^(?:eie?n?|elchen|end(?:e[mnr])?|eschen?|este.?|lose?.?|barst|dachs|rinnen|samt)$/;

/** They make no new words, or divide others wrongly: "Klotilde" has no "Klo", "Anarchismus" no "Mus". */
const alone =
  /^(?:amen|ass|aufs|ave|bon|brecht|bro|dia|ex|gel|gen|hinzu|ich|ion|klo|lot|mus|ode|po|sachse|skonto|store|überm|wal)$/i;

/** "Haus" for "haus". */
export const capitalised = (text: string) => text.slice(0, 1).toUpperCase() + text.slice(1);

/** Each word is looked up once. */
export function partsIn(lookUp: (text: string) => Meaning | undefined): Find {
  const known = new Map<string, Meaning | undefined>();
  return (text, kind) => {
    const spelled = kind === 'noun' ? capitalised(text) : text;
    if (!known.has(spelled)) known.set(spelled, lookUp(spelled));
    return partOf(text, kind, known.get(spelled));
  };
}

/** The first meaning of that kind. */
function partOf(text: string, kind: Kind, { word, lines }: Meaning = { word: '', lines: [] }): Part | undefined {
  const line = lines.find((each) => kinds[kind].test(each));
  const [, names = '', told = '', own = word] =
    /^((?:[a-z]+\. (?:\/ )?)+)(.*?)(?:（((?!d(?:er|ie|as)）)\p{Script=Latin}+)）)?$/u.exec(line ?? '') ?? [];
  if (!told || alone.test(own)) return undefined;
  // "（im Grunde）其实" is of a phrase.
  const senses = told.split(/；(?![^（]*）)/).filter((each, i) => i === 0 || !/^（[^）]*[a-z~]/i.test(each));
  const base = own.replace('-', '').toLowerCase();
  return { text, base, word: own, kind: names.trim(), senses: senses.slice(0, 3).join('；') };
}

/** "Arbeits" and "öl" in "Roh-öl-preis", "such" in "Text-such-funktion", "kurz" in "Bild-kurz-film". */
export function middlePart(find: Find, text: string): Part | undefined {
  const noun = nounAtEnd(find, text) ?? nounAtEnd(find, text.replace(/s$/, ''));
  const quality = find(text, 'quality');
  const part = noun ?? (quality?.word === text ? quality : nounAtEnd(find, text.replace(ofFour, 'e')));
  return (part || text.length > 3 ? find(`${text}-`, 'prefix') : undefined) ?? part;
}

export function ownEnding(find: Find, text: string): Part | undefined {
  if (!/^(?:bar|ung|chen|lein|er(?:[ns]|in|innen)?$)/.test(text)) return undefined;
  const part = find(`-${text}`, 'adjective') ?? find(`-${text}`, 'noun');
  return part && { ...part, text };
}

export function nounAtEnd(find: Find, text: string): Part | undefined {
  return partAtEnd(find, text, 'noun');
}

export function adjectiveAtEnd(find: Find, text: string): Part | undefined {
  const part = partAtEnd(find, text, 'adjective');
  // "Geschützten" is "geschützt" in "wettergeschützten".
  const base = text.replace(/(?<=t|nd|en)e[mnrs]?$/, '');
  // "Hochsensible" is "hochsensibel".
  const stems = part ? [part.base, part.base.replace(/e(?=[lr]$)/, '')] : [];
  if (part) return stems.some((stem) => text.startsWith(stem)) ? part : { ...part, base };
  const verb = neverLast.test(text) || !/.{4}(?:t|nd?)$/.test(base) ? undefined : verbAtEnd(find, text);
  // "Schwarzgekleidet" is an adjective, "spazierengehen" isn't.
  return verb && ([verb.word, `zu${verb.word}`].includes(text) ? verb : { ...verb, base, kind: 'adj.' });
}

/** "-heit" and "-keit". */
export function heitAtEnd(find: Find, text: string): Part | undefined {
  return /^[hk]eit/.test(text) ? nounAtEnd(find, text) : undefined;
}

/** Also "zuschlagen" in "herauszuschlagen". "Herum-gehört" is of "hören", not of "gehören". */
export function verbAtEnd(find: Find, text: string): Part | undefined {
  const bare = text.replace(/^zu(?=.{4})/, '');
  const infinitive = bare.replace(/^ge(.+)t$/, '$1en');
  const weak = find(infinitive, 'verb');
  const part = weak?.word === infinitive ? weak : (find(bare, 'verb') ?? find(text, 'verb'));
  return part && { ...part, text };
}

/** "Artig" alone is what children should be: the pack has "-artig", too. No first name ends a compound. */
function partAtEnd(find: Find, text: string, kind: Kind): Part | undefined {
  if (ownEnding(find, text)) return undefined;
  const part = neverLast.test(text) ? undefined : find(text, kind);
  const suffix = find(`-${part?.word.toLowerCase() ?? text}`, kind);
  if (suffix) return { ...suffix, text };
  return /^[^；]*(?:名|姓氏)）/.test(part?.senses ?? '') ? undefined : part;
}
