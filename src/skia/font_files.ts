import index from '../../assets/fonts/fonts.json';

/** One font file of the app. */
export interface FontFile {
  readonly file: string;
  readonly family: string;
  readonly weight: number;
  readonly italic: boolean;
  readonly bytes: number;
  /** Which of the index's lists of characters it has. */
  readonly coverage: number;
}

const byFamily = new Map<string, FontFile[]>();
for (const file of index.files) byFamily.set(file.family, [...(byFamily.get(file.family) ?? []), file]);

export function isShipped(family: string): boolean {
  return byFamily.has(family);
}

/** The file of a family that suits a style best: its slant counts more than its weight. */
export function fileFor(family: string, bold: boolean, italic: boolean): FontFile {
  const distance = (file: FontFile) => (file.italic === italic ? 0 : 2) + (file.weight >= 600 === bold ? 0 : 1);
  return byFamily.get(family)!.reduce((best, file) => (distance(file) < distance(best) ? file : best));
}

const unpacked = new Map<number, Uint32Array>();

export function hasCharacter(file: FontFile, character: number): boolean {
  let ranges = unpacked.get(file.coverage);
  if (!ranges) unpacked.set(file.coverage, (ranges = unpack(index.coverages[file.coverage]!)));
  // Starts and ends alternate, so the character is covered when an odd number of them is not above it.
  let low = 0;
  let high = ranges.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (ranges[middle]! <= character) low = middle + 1;
    else high = middle;
  }
  return low % 2 === 1;
}

/** Reads "gap.length gap.length …" in base 36, where a length of one is left out. */
function unpack(packed: string): Uint32Array {
  let end = 0;
  return Uint32Array.from(
    packed.split(' ').flatMap((run) => {
      const [gap, length = '1'] = run.split('.');
      const start = end + parseInt(gap!, 36);
      end = start + parseInt(length, 36);
      return [start, end];
    }),
  );
}
