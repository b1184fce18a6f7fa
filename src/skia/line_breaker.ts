import type { ParagraphPiece, ParagraphStyle, TextStyle } from './paragraph_builder.ts';
import { type WordWidths, hasBreaks, isWhole } from './word_widths.ts';

/** Lines that are so nearly full are left to the library, which may add up widths in another order. */
const tooClose = 0.1;

/** The end of a run without a blank after it: the next run may go on with the word. */
interface OpenWord {
  readonly text: string;
  readonly start: number;
  readonly width: number;
}

/**
 * Finds where the lines of a plain text start, from the widths of its words. That is several times faster than
 * shaping the text again, and gives the library's own lines. Undefined for a text that only the library can break.
 */
export function breakLines(
  style: ParagraphStyle,
  pieces: readonly ParagraphPiece[],
  width: number,
  widthsOf: (style: TextStyle) => WordWidths | undefined,
): readonly number[] | undefined {
  // Without a letter there is no line either.
  if (pieces.length === 0) return [];
  if (style.linesGrow || style.maxLines !== undefined || style.direction !== 'ltr') return undefined;
  const lines = new LineFiller(width);
  let open: OpenWord | undefined;
  let offset = 0;
  for (const [index, piece] of pieces.entries()) {
    if (!('text' in piece)) {
      if (index > 0 || piece.kind !== 'gap') return undefined;
      lines.skip(piece.width);
      offset = 1;
      continue;
    }
    const widths = hasBreaks(piece.text) ? undefined : widthsOf(piece.style);
    if (!widths) return undefined;
    const words = piece.text.split(' ');
    const isLastPiece = index === pieces.length - 1;
    for (const [i, word] of words.entries()) {
      if (i > 0) {
        if (!lines.addWhole(open)) return undefined;
        open = undefined;
        lines.skip(widths.space);
        offset++;
      }
      if (word === '') continue;
      const { width: units, lineEnds } = widths.get(word);
      const wordWidth = units * widths.unit;
      if (open || (i === words.length - 1 && !isLastPiece)) {
        open = { text: (open?.text ?? '') + word, start: open?.start ?? offset, width: (open?.width ?? 0) + wordWidth };
      } else {
        if (!lineEnds) return undefined;
        let start = 0;
        let reached = 0;
        for (const end of lineEnds) {
          if (!lines.add(offset + start, end.width * widths.unit - reached)) return undefined;
          start = end.offset;
          reached = end.width * widths.unit;
        }
        if (!lines.add(offset + start, wordWidth - reached)) return undefined;
      }
      offset += word.length;
    }
  }
  return lines.addWhole(open) ? lines.starts : undefined;
}

class LineFiller {
  readonly starts: number[] = [0];
  private readonly _width: number;
  private _filled = 0;

  constructor(width: number) {
    this._width = width;
  }

  /** What a line can end with, however little room there is. */
  skip(width: number): void {
    this._filled += width;
  }

  /** Each run is shaped by itself, so widths add up; but where the word can be parted only its whole text tells. */
  addWhole(word: OpenWord | undefined): boolean {
    return !word || (isWhole(word.text) && this.add(word.start, word.width));
  }

  /** Sets text on the line, or on the next one. False when it can't be told where it goes. */
  add(start: number, width: number): boolean {
    const excess = this._filled + width - this._width;
    if (Math.abs(excess) < tooClose || width > this._width) return false;
    if (excess > 0) {
      this.starts.push(start);
      this._filled = 0;
    }
    this._filled += width;
    return true;
  }
}
