/** "book", "books": as it stands after that number. */
export function englishNoun(count: number, noun: string): string {
  return count === 1 ? noun : `${noun}s`;
}

/** "1 book", "12 books". */
export function englishCount(count: number, noun: string): string {
  return `${count} ${englishNoun(count, noun)}`;
}
