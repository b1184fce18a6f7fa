/** What the letters sound like, in this order. Vowels keep their accent until the stress is found. */
const sounds: readonly (readonly [RegExp, string])[] = [
  [/^x|^ps/g, 's'],
  [/x/g, 'ks'],
  [/ch/g, 'C'],
  [/(?<=^|[^aeou])hi(?=e)|y(?=[aeiouáéíóú])/g, 'ʝ'],
  [/h/g, ''],
  [/ll/g, 'ʎ'],
  [/qu|k/g, 'k'],
  [/c(?=[eiéí])|zz?/g, 'θ'],
  [/c/g, 'k'],
  [/g(?=[eiéí])|j/g, 'x'],
  [/gu(?=[eiéí])|g/g, 'ɡ'],
  [/ü/g, 'u'],
  [/ñ/g, 'ɲ'],
  [/rr|^r|(?<=[nls])r/g, 'R'],
  [/r/g, 'ɾ'],
  [/R/g, 'r'],
  [/n(?=[bvp])/g, 'm'],
  [/v/g, 'b'],
  [/y/g, 'i'],
  [/i(?=[aeouáéóú])/g, 'j'],
  [/u(?=[aeoiáéóí])/g, 'w'],
];

/** Spanish is said as it is written, but for words from elsewhere. */
export function spanishSounds(word: string): string {
  const said = sounds.reduce((text, [letters, sound]) => text.replace(letters, sound), word.toLowerCase());
  // "Ai" is one syllable, "aí" two.
  const syllables = [...said.matchAll(/[aeoáéó][iu]?|[iuíú]/g)].map(({ index }) => index);
  const accent = /.mente$/.test(said) ? -1 : said.search(/[áéíóú]/);
  const vowel = accent >= 0 ? accent : (syllables.at(/[aeiouns]$/.test(word) ? -2 : -1) ?? syllables[0] ?? 0);
  const start = vowel - /(?:[pbkɡf][lɾ]|[td]ɾ|[^aeiouáéíóújw])?[jw]?$/.exec(said.slice(0, vowel))![0].length;
  const marked = syllables.length > 1 ? `${said.slice(0, start)}ˈ${said.slice(start)}` : said;
  return marked.normalize('NFD').replaceAll('\u0301', '').normalize('NFC').replaceAll('C', 'tʃ');
}
