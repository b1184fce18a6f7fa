import { isName } from './packs.mjs';

/** Throws when a row would show the reader nothing, or hide what there is to show. */
export function checkRows(lang, rows) {
  const byWord = new Map(rows.map((row) => [row[0], row]));
  const shown = (word) => {
    const [, , translation, lemma] = byWord.get(word) ?? [];
    return lemma ? byWord.get(lemma)?.[2] : translation;
  };
  const faults = rows.flatMap(([word]) => {
    const own = shown(word);
    if (!own) return `${word} leads nowhere`;
    if (!/\p{Script=Han}/u.test(own)) return `${word} has no Chinese`;
    if (isName(word, lang)) return [];
    // A word is looked up as it is written, at the start of a sentence too.
    const lower = shown(word.toLowerCase()) ?? own;
    const meanings = lower.match(/\p{Script=Han}+/gu) ?? [];
    return meanings.some((meaning) => own.includes(meaning)) ? [] : `${word} hides ${word.toLowerCase()}`;
  });
  if (faults.length > 0) throw new Error(`${faults.length} faults in "${lang}":\n${faults.slice(0, 50).join('\n')}`);
  return rows;
}
