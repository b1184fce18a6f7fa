import type { ParagraphBox } from '../../box/boxes.ts';
import type { ReadingText, TextRange } from '../../text/reading_text.ts';

const picture = '\ufffc';
const picturesWithBlanks = / *\ufffc[ \ufffc]*/g;

/** A range of the paragraph's text as it is copied: verse keeps its lines, and pictures between words are one blank. */
export function copiedText({ items }: ParagraphBox, reading: ReadingText, { start, end }: TextRange): string {
  let text = '';
  let from = start;
  let offset = 0;
  for (const item of items) {
    if (item.kind === 'text') {
      offset += item.text.length;
    } else if (offset > start && offset < end) {
      text += reading.slice({ start: from, end: offset }) + (item.kind === 'break' ? '\n' : picture);
      from = offset;
    }
  }
  return (text + reading.slice({ start: from, end })).replace(picturesWithBlanks, ' ');
}
