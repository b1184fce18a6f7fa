import type { InlineItem, InlineText } from '../box/boxes.ts';
import type { TextRange } from './reading_text.ts';

const letter = /[\p{L}\p{N}]/u;
const word = /\p{L}{2}/u;

/** Whether an item of a paragraph only points at a note. Most books don't say so, but raise the link. */
export function isNoteMark(items: readonly InlineItem[], at: number): boolean {
  const item = items[at];
  if (item?.kind !== 'text') return false;
  const isRaised = item.style.script === 'super';
  // A note may also hang on words of the text.
  if (item.isFootnoteRef) return isRaised || !word.test(item.text);
  if (!isRaised) return false;
  const beside = [at - 1, at + 1];
  // Brackets around a mark, and commas between two.
  if (item.href === undefined) {
    return !letter.test(item.text) && beside.some((i) => isLink(items[i]) && isNoteMark(items, i));
  }
  // The end of a linked "19th" is none.
  return !beside.some((i) => {
    const other = items[i];
    return isLink(other) && other.href === item.href && other.style.script !== 'super' && letter.test(other.text);
  });
}

/** Whether a range of a paragraph's text holds marks of notes, and nothing else. */
export function isOnlyNoteMarks(items: readonly InlineItem[], { start, end }: TextRange): boolean {
  let offset = 0;
  let found = false;
  for (const [at, item] of items.entries()) {
    if (offset >= end) break;
    if (item.kind !== 'text') continue;
    offset += item.text.length;
    if (offset <= start) continue;
    if (!isNoteMark(items, at)) return false;
    found = true;
  }
  return found;
}

function isLink(item: InlineItem | undefined): item is InlineText {
  return item?.kind === 'text' && item.href !== undefined;
}
