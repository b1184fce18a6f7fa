import { type Offset, rectCenter } from '../../../common/geometry.ts';
import { ReadingText } from '../../text/reading_text.ts';
import { textFragmentsOf, textOfLine } from '../place/text_fragments.ts';
import type { ReaderEngine } from '../reader_engine.ts';

export interface VisibleParagraph {
  readonly text: string;
  readonly middle: Offset;
}

/** What can be read on the page, a paragraph at a time, with what pictures say of themselves. */
export function visiblePageText(engine: ReaderEngine): VisibleParagraph[] {
  return engine.visibleFragments
    .flatMap((fragment) => {
      const { box } = fragment.block;
      if (box.kind === 'image') return [{ text: box.alt ?? '', middle: rectCenter(fragment.rect) }];
      return textFragmentsOf([fragment]).map((text) => {
        const { start } = textOfLine(text, text.firstLine);
        const { end } = textOfLine(text, text.lastLine);
        const words = ReadingText.around(text.box, { start, end }).slice({ start, end });
        return { text: words, middle: rectCenter(text.rect) };
      });
    })
    .filter(({ text }) => text.trim() !== '');
}
