/** "1 book", "12 books". */
export function englishBookCount(count: number): string {
  // Only exactly 1 is singular, so 0 gives "0 books".
  return count === 1 ? '1 book' : `${count} books`;
}
