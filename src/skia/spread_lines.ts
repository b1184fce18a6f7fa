import type { LineMetrics, Paragraph } from 'canvaskit-wasm';
import type { FontBook } from './font_book.ts';
import { type ParagraphPiece, type ParagraphStyle, buildParagraph } from './paragraph_builder.ts';

/** What gives way in a justified East Asian line, with the marks that belong to it: its characters and any blanks. */
const elastic = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\u3000-\u303f\uff01-\uff60 ]\p{M}*/gu;

/** What a full line lacks to its width, or rounding would push its last character to the next one. */
const spare = 0.05;

/**
 * Justifies East Asian text. The library makes all gaps of a line equal, those between Chinese characters and the
 * blanks between Latin words, which then read as one; and it widens none between kana.
 */
export function buildSpread(
  fonts: FontBook,
  style: ParagraphStyle,
  pieces: readonly ParagraphPiece[],
  width: number,
): Paragraph {
  const loose: ParagraphStyle = { ...style, align: 'start' };
  const paragraph = buildParagraph(fonts, loose, pieces, width);
  const lines = paragraph.getLineMetrics();
  if (lines.length < 2) return paragraph;
  paragraph.delete();
  return buildParagraph(fonts, loose, withSpacing(pieces, spacingOf(pieces, lines, width)), width);
}

/** How much wider each character of the text is set. */
function spacingOf(pieces: readonly ParagraphPiece[], lines: readonly LineMetrics[], width: number): Float32Array {
  const text = pieces.map((piece) => ('text' in piece ? piece.text : '\ufffc')).join('');
  const spacing = new Float32Array(text.length);
  for (const line of lines.slice(0, -1)) {
    if (line.isHardBreak) continue;
    const shown = text.slice(line.startIndex, line.endExcludingWhitespaces);
    // Half of the spacing stands on each side of a character, so those at the edges and after an indent have none.
    const first = shown.search(/[^\ufffc]/);
    const inner = [...shown.matchAll(elastic)].filter(
      ({ 0: { length }, index }) => index > first && index + length < shown.length,
    );
    const each = (width - line.width - spare) / inner.length;
    for (const {
      0: { length },
      index,
    } of inner) {
      spacing.fill(each, line.startIndex + index, line.startIndex + index + length);
    }
  }
  return spacing;
}

/** Spacing doesn't part what is shaped together: punctuation still closes up. */
function withSpacing(pieces: readonly ParagraphPiece[], spacing: Float32Array): ParagraphPiece[] {
  const spaced: ParagraphPiece[] = [];
  let offset = 0;
  for (const piece of pieces) {
    if (!('text' in piece)) {
      spaced.push(piece);
      offset++;
      continue;
    }
    const { text, style } = piece;
    for (let start = 0; start < text.length;) {
      const each = spacing[offset + start]!;
      let end = start + 1;
      while (end < text.length && spacing[offset + end] === each) end++;
      spaced.push({
        text: text.slice(start, end),
        style: { ...style, letterSpacing: (style.letterSpacing ?? 0) + each },
      });
      start = end;
    }
    offset += text.length;
  }
  return spaced;
}
