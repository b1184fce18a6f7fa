import type { Segment } from './text_segmenter.ts';

/** Words with a full stop that hardly ever end a sentence. */
const abbreviations: Record<string, string> = {
  en: 'mr mrs ms dr prof rev hon st messrs capt col gen lt sgt maj gov sen rep vs viz cf e.g i.e',
  de: 'hr fr frl dr prof st nr bzw ca evtl ggf sog vgl bspw',
  fr: 'mm mme mmes mlle mlles mgr dr st ste cf p.ex',
  es: 'sr sra sres srta d dña dr dra prof ud uds sto sta p.ej',
  it: 'sig sigg dott prof avv ing on mons',
  pt: 'sr sra srta dr dra prof exmo d',
  nl: 'dhr mevr mw dr prof bijv',
  ru: 'г гг им ул стр т.е т.н',
};

/** Languages that write "the 3rd" as "3.". */
const dotIsOrdinal = /^(de|da|nb|nn|no|fi|et|lv|cs|sk|hu|sl|hr|bs|sr|is|tr)\b/;

/**
 * Sentences out of pieces that were cut at every mark that may end one. `ends` holds the end of each piece, the last
 * being the text's length.
 */
export function joinSentences(text: string, ends: Iterable<number>, language: string): Segment[] {
  const sentences: Segment[] = [];
  let start = 0;
  for (const cut of ends) {
    const end = besideQuotes(text, cut);
    if (end < text.length && continues(text, start, end, language)) continue;
    if (end > start) sentences.push({ start, end, isWordLike: false });
    start = end;
  }
  return sentences;
}

/** A quotation mark belongs to the words it touches: 。“他 opens a sentence, the last mark of « Ah ! » ends one. */
function besideQuotes(text: string, cut: number): number {
  if (/[“‘「『（《«(]/.test(text.charAt(cut - 1)) && /\S/.test(text.charAt(cut))) return cut - 1;
  return cut + (/^[»”]\s+/.exec(text.slice(cut, cut + 8))?.[0].length ?? 0);
}

function continues(text: string, start: number, end: number, language: string): boolean {
  if (/^[^\p{L}\p{N}\s]*\p{Ll}/u.test(text.slice(end, end + 8))) return true;
  const piece = text.slice(Math.max(start, end - 24), end).trimEnd();
  if (!piece.endsWith('.')) return false;
  const word = /[\p{L}\p{M}\p{N}.]*$/u.exec(piece.slice(0, -1))![0];
  // A list's number, or a heading's.
  if (/^(\d{1,3}|[IVXLC]+)$/.test(word) && text.slice(start, end).trim() === `${word}.`) return true;
  if (/^(\d{1,2}|[IVXLC]{2,})$/.test(word)) return dotIsOrdinal.test(language);
  // Initials: "J. Smith", "z. B.". The English "I" is a word.
  if (/^\p{L}$/u.test(word)) return word !== 'I';
  const known = abbreviations[language.slice(0, 2).toLowerCase()] ?? abbreviations['en']!;
  return ` ${known} `.includes(` ${word.toLowerCase()} `) && word !== '';
}
