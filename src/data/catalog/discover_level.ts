/** One of the catalogue's reading levels. */
export interface DiscoverLevel {
  readonly level: number;
  readonly cefr: string;
  /** In Chinese. */
  readonly label: string;
}

/**
 * The levels run from 1 without gaps, in the order of `englishNames`; a new one needs an entry in
 * both.
 */
export const discoverLevels: readonly DiscoverLevel[] = [
  { level: 1, cefr: 'A2', label: '入门' },
  { level: 2, cefr: 'B1', label: '初阶' },
  { level: 3, cefr: 'B2', label: '中阶' },
  { level: 4, cefr: 'C1', label: '高阶' },
  { level: 5, cefr: 'C2', label: '进阶' },
];

const englishNames = ['Beginner', 'Elementary', 'Intermediate', 'Advanced', 'Proficient'];

export function discoverLevelByValue(level: number | undefined): DiscoverLevel | undefined {
  // Undefined or an unlisted number finds nothing.
  return discoverLevels.find((entry) => entry.level === level);
}

export function levelName({ level, label }: DiscoverLevel, { english = false } = {}): string {
  // Levels count from 1 and the array from 0: level 3 reads index 2, "Intermediate". Outside the
  // array the name is empty.
  return english ? (englishNames[level - 1] ?? '') : label;
}

/** "B1 初阶" */
export function chipLabelFor(level: DiscoverLevel, { english = false } = {}): string {
  return `${level.cefr} ${levelName(level, { english })}`.trim();
}

/** "B1 · 初阶"; the code alone for a level that the catalogue doesn't have. */
export function discoverLevelCaption(level: number, cefr: string, { english = false } = {}): string {
  const known = discoverLevelByValue(level);
  // The book's own code goes before the table's. Level 9 with "C2" gives "C2", and without a code
  // nothing.
  return known ? `${cefr || known.cefr} · ${levelName(known, { english })}` : cefr;
}
