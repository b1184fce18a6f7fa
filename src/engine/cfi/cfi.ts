/** One step of a position's path: to a child, and at the last step perhaps into its text. */
export interface CfiStep {
  /** Even for elements, odd for text. */
  readonly index: number;
  /** The id that the element had when the position was made. */
  readonly id?: string;
  /** In UTF-16 units; only at the end of a path. */
  readonly offset?: number;
}

/** A position or range in a book as an EPUB canonical fragment identifier. */
export class Cfi {
  /** Through the package document to the section. */
  readonly packagePath: readonly CfiStep[];
  /** Inside the section's document. */
  readonly start: readonly CfiStep[];
  /** Of a range only. */
  readonly end: readonly CfiStep[] | undefined;

  private constructor(packagePath: readonly CfiStep[], start: readonly CfiStep[], end?: readonly CfiStep[]) {
    this.packagePath = packagePath;
    this.start = start;
    this.end = end;
  }

  /** Reads a position with or without its "epubcfi(…)" around it. */
  static tryParse(text: string): Cfi | undefined {
    const body = /^epubcfi\((.*)\)$/s.exec(text)?.[1] ?? text;
    const parts = splitAtCommas(body);
    const start = parsePath(parts.length === 3 ? parts[0]! + parts[1]! : body);
    if (!start || parts.length === 1) return start && new Cfi(start.packagePath, start.path);
    const end = parts.length === 3 ? parsePath(parts[0]! + parts[2]!) : undefined;
    if (!end) return undefined;
    // A range that runs on into another section counts as its start: no reader shows both documents as one text.
    const oneSection = compareSteps(start.packagePath, end.packagePath) === 0;
    return new Cfi(start.packagePath, start.path, oneSection ? end.path : undefined);
  }

  /** Document order; of two ranges with one start the shorter comes first. Ids play no part. */
  static compare(a: Cfi, b: Cfi): number {
    return (
      compareSteps(a.packagePath, b.packagePath) ||
      compareSteps(a.start, b.start) ||
      compareSteps(a.end ?? a.start, b.end ?? b.start)
    );
  }

  static stepsToString(steps: readonly CfiStep[]): string {
    return steps
      .map(({ index, id, offset }) => {
        const assertion = id === undefined ? '' : `[${id.replace(/[\^[\](),;=]/g, '^$&')}]`;
        return `/${index}${assertion}${offset === undefined ? '' : `:${offset}`}`;
      })
      .join('');
  }

  /** -1 when the position names no section. */
  get spineIndex(): number {
    const last = this.packagePath.at(-1);
    return last ? Math.trunc(last.index / 2) - 1 : -1;
  }

  get spineIdref(): string | undefined {
    return this.packagePath.at(-1)?.id;
  }
}

/** The parts of a range: what its ends share, then each end. Commas in brackets belong to an assertion. */
function splitAtCommas(body: string): string[] {
  const parts = [''];
  for (const [piece] of body.matchAll(/\[(?:\^.|[^^\]])*\]|[^,[]+|[,[]/gs)) {
    if (piece === ',') parts.push('');
    else parts[parts.length - 1] += piece;
  }
  return parts;
}

function parsePath(text: string): { packagePath: CfiStep[]; path: CfiStep[] } | undefined {
  const documents: CfiStep[][] = [[]];
  // A step, the way into the next document, an offset in text, a place in time or on a picture, an assertion.
  const token = /\/(\d+)|(!)|:(\d+)|[~@][\d.:]+|\[((?:\^.|[^^\]])*)\]/sy;
  let previous = '';
  while (token.lastIndex < text.length) {
    const match = token.exec(text);
    if (!match) return undefined;
    const [piece, index, enters, offset, assertion] = match;
    const steps = documents.at(-1)!;
    const last = steps.at(-1);
    if (index !== undefined) {
      if (last?.offset !== undefined || !Number.isSafeInteger(Number(index))) return undefined;
      steps.push({ index: Number(index) });
    } else if (enters) {
      documents.push([]);
    } else if (!last) {
      return undefined;
    } else if (offset !== undefined) {
      if (last.offset !== undefined || !Number.isSafeInteger(Number(offset))) return undefined;
      steps[steps.length - 1] = { ...last, offset: Number(offset) };
    } else if (assertion !== undefined && previous.startsWith('/')) {
      const id = /^(?:\^.|[^^;,])*/s.exec(assertion)![0].replace(/\^(.)/gs, '$1');
      if (id) steps[steps.length - 1] = { ...last, id };
    }
    previous = piece;
  }
  // Documents inside the section's own, such as frames, aren't shown: the position is where they stand.
  const [packagePath, path = []] = documents;
  return text ? { packagePath: packagePath!, path } : undefined;
}

function compareSteps(a: readonly CfiStep[], b: readonly CfiStep[]): number {
  const shared = Math.min(a.length, b.length);
  for (let i = 0; i < shared; i++) {
    if (a[i]!.index !== b[i]!.index) return a[i]!.index - b[i]!.index;
  }
  return a.length - b.length || (a.at(-1)?.offset ?? 0) - (b.at(-1)?.offset ?? 0);
}
