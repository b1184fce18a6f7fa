import { isName } from './packs.mjs';

/** Whether the dictionary itself warns of a word, as in "屁股（粗俗）" or "（旧，冒犯）". */
export const isCoarse = (translation = '') =>
  /（[^（）]*(粗俗|骂人|脏话|冒犯|侮辱|歧视语|蔑称|禁忌|贬)[^（）]*）/.test(translation);

export const wordsOf = (sentence) => sentence.match(/\p{L}+(?:['-]\p{L}+)*/gu);

/** Throws when a row would show the reader nothing, hide what there is to show, or end with a coarse sentence. */
export function checkRows(lang, rows) {
  const byWord = new Map(rows.map((row) => [row[0], row]));
  const entryOf = (word) => {
    const row = byWord.get(word) ?? byWord.get(word.toLowerCase());
    return byWord.get(row?.[3]) ?? row;
  };
  const shown = (word) => entryOf(word)?.[2];
  const faults = rows.flatMap(([word, , , , examples]) => {
    const own = shown(word);
    if (!own) return `${word} leads nowhere`;
    if (!/\p{Script=Han}/u.test(own)) return `${word} has no Chinese`;
    for (const { en } of JSON.parse(examples ?? '[]')) {
      // Whoever looks up "use" must not read what one never says.
      const coarse = wordsOf(en).find((each) => isCoarse(shown(each)) && entryOf(each)[0] !== word);
      if (coarse) return `${word} has a sentence with "${coarse}"`;
    }
    if (isName(word, lang)) return [];
    // A word is looked up as it is written, at the start of a sentence too.
    const lower = shown(word.toLowerCase()) ?? own;
    const meanings = lower.match(/\p{Script=Han}+/gu) ?? [];
    return meanings.some((meaning) => own.includes(meaning)) ? [] : `${word} hides ${word.toLowerCase()}`;
  });
  if (faults.length > 0) throw new Error(`${faults.length} faults in "${lang}":\n${faults.slice(0, 50).join('\n')}`);
  return rows;
}
