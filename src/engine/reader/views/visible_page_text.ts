import { ReadingText } from '../../text/reading_text.ts';
import { textFragmentsOf, textOfLine } from '../place/text_fragments.ts';
import type { ReaderEngine } from '../reader_engine.ts';

/** What can be read on the page, a paragraph at a time, with what pictures say of themselves. */
export function visiblePageText(engine: ReaderEngine): string[] {
  return engine.visibleFragments
    .flatMap((fragment) => {
      const { box } = fragment.block;
      if (box.kind === 'image') return [box.alt ?? ''];
      return textFragmentsOf([fragment]).map((text) => {
        const { start } = textOfLine(text, text.firstLine);
        const { end } = textOfLine(text, text.lastLine);
        return ReadingText.around(text.box, { start, end }).slice({ start, end });
      });
    })
    .filter((text) => text.trim() !== '');
}
