import type { LineMetrics, Paragraph } from 'canvaskit-wasm';
import type { FontBook } from './font_book.ts';
import { type ParagraphPiece, type ParagraphStyle, buildParagraph } from './paragraph_builder.ts';

export const softHyphen = '\u00ad';
const hyphen = '\u2010';
const wordJoiner = '\u2060';
const maxPasses = 12;

/**
 * The library breaks lines at soft hyphens but draws none there. So those at a line's end become real hyphens and
 * the text is broken again. A hyphen that then no longer fits its line, and so left the line's end, forbids the break.
 */
export function buildHyphenated(
  fonts: FontBook,
  style: ParagraphStyle,
  pieces: readonly ParagraphPiece[],
  width: number,
): Paragraph {
  const stands = softHyphens(pieces);
  for (let pass = 1; ; pass++) {
    const paragraph = buildParagraph(fonts, style, withStands(pieces, stands), width);
    if (pass === maxPasses || !settle(stands, paragraph.getLineMetrics())) return paragraph;
    paragraph.delete();
  }
}

/** What stands at the offset of each soft hyphen, in order. */
function softHyphens(pieces: readonly ParagraphPiece[]): Map<number, string> {
  const stands = new Map<number, string>();
  let start = 0;
  for (const piece of pieces) {
    const text = 'text' in piece ? piece.text : ' ';
    for (let i = text.indexOf(softHyphen); i >= 0; i = text.indexOf(softHyphen, i + 1)) {
      stands.set(start + i, softHyphen);
    }
    start += text.length;
  }
  return stands;
}

function withStands(pieces: readonly ParagraphPiece[], stands: ReadonlyMap<number, string>): ParagraphPiece[] {
  let start = 0;
  return pieces.map((piece) => {
    const at = start;
    start += 'text' in piece ? piece.text.length : 1;
    if (!('text' in piece)) return piece;
    return { ...piece, text: piece.text.replaceAll(softHyphen, (_, i: number) => stands.get(at + i)!) };
  });
}

/** Corrects what stands for the soft hyphens after the lines were broken; false when nothing had to change. */
function settle(stands: Map<number, string>, lines: readonly LineMetrics[]): boolean {
  const ends = new Set(lines.filter((line) => !line.isHardBreak).map((line) => line.endExcludingWhitespaces - 1));
  let changed = false;
  for (const [offset, stand] of stands) {
    if (stand === softHyphen && ends.has(offset)) {
      stands.set(offset, hyphen);
      changed = true;
    } else if (stand === hyphen && !ends.has(offset)) {
      // A change further up may have moved it off the line's end: then it starts again.
      stands.set(offset, changed ? softHyphen : wordJoiner);
      changed = true;
    }
  }
  return changed;
}
