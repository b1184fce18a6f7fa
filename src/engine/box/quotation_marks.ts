const marks = new Map([
  ['de', '„“‚‘'],
  ['fr', '«»‹›'],
  ['es', '«»“”'],
  ['it', '«»“”'],
  ['ru', '«»„“'],
  ['ja', '「」『』'],
]);

/** The marks around a quotation inside `depth` others. */
export function quotationMarks(language: string, depth: number): [open: string, close: string] {
  const set = marks.get(language.toLowerCase().split('-')[0]!) ?? '“”‘’';
  const at = depth % 2 === 0 ? 0 : 2;
  return [set[at]!, set[at + 1]!];
}
