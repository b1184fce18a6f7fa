/** The part of a key under which words that begin alike are kept together, so that one of thousands concerns a few. */
export function firstLetters(text: string): string {
  return [...text.trim().toLowerCase()].slice(0, 3).join('');
}
