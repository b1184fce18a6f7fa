import { normalizeBookLanguage } from '../../../common/book_language.ts';
import type { InlineText, ParagraphBox } from '../../box/boxes.ts';
import type { RElement } from '../../dom/node_tree.ts';
import type { ReadingText, TextRange } from '../../text/reading_text.ts';
import { RuleTextSegmenter } from '../../text/rule_text_segmenter.ts';

/** How much text around a passage may speak for its language, and how much of the passage itself. */
const contextMargin = 512;
const contextLength = 3072;

/** What is read of the sentences that a range of the block's text touches. */
export function contextOf(reading: ReadingText, range: TextRange): string {
  const { text } = reading;
  const start = reading.indexOf(range.start);
  const end = Math.min(reading.indexOf(range.end), start + contextLength);
  const from = Math.max(0, start - contextMargin);
  const around = text.slice(from, end + contextMargin);
  const touched = RuleTextSegmenter.segmentSentences(around).filter(
    (sentence) => sentence.end + from > start && sentence.start + from < end,
  );
  return touched.length > 0 ? around.slice(touched[0]!.start, touched.at(-1)!.end).trim() : around;
}

/** What the elements around a range of a paragraph say, when all of it is marked alike. */
export function markedLanguage(paragraph: ParagraphBox, { start, end }: TextRange): string | undefined {
  const found = new Set<string | undefined>();
  let offset = 0;
  for (const item of paragraph.items) {
    if (item.kind !== 'text') continue;
    const itemEnd = offset + item.text.length;
    if (offset < end && itemEnd > start) found.add(languageAbove(item));
    offset = itemEnd;
  }
  return found.size === 1 ? [...found][0] : undefined;
}

/** What the document's body says. */
export function bodyLanguage(paragraph: ParagraphBox): string | undefined {
  let element: RElement | undefined = paragraph.element;
  while (element && element.tag !== 'body') element = element.parent;
  return element && languageOf(element);
}

function languageAbove(item: InlineText): string | undefined {
  let element: RElement | undefined = item.node.parent;
  while (element && element.tag !== 'body' && element.tag !== 'html') {
    const language = languageOf(element);
    if (language) return language;
    element = element.parent;
  }
  return undefined;
}

function languageOf({ attributes }: RElement): string | undefined {
  return normalizeBookLanguage(attributes['xml:lang']) ?? normalizeBookLanguage(attributes['lang']);
}
