import { expect, test } from 'vitest';
import type { InlineItem, ParagraphBox } from '../box/boxes.ts';
import { hyphenatedAround, ReadingText, trimRange, wordAt } from './reading_text.ts';
import type { Segment } from './text_segmenter.ts';

/** Raised links in square brackets. */
function paragraph(...items: (string | 'break')[]): ParagraphBox {
  const itemOf = (text: string) => {
    if (text === 'break') return { kind: 'break' };
    const isMark = text.startsWith('[');
    return { kind: 'text', text, href: isMark ? '#n' : undefined, style: { script: isMark ? 'super' : 'none' } };
  };
  return { kind: 'paragraph', items: items.map((text) => itemOf(text) as InlineItem) } as unknown as ParagraphBox;
}

function wordsOf(text: string, language = 'en'): Segment[] {
  return Array.from(new Intl.Segmenter(language, { granularity: 'word' }).segment(text), (each) => ({
    start: each.index,
    end: each.index + each.segment.length,
    isWordLike: each.isWordLike ?? false,
  }));
}

test('breaks part words, soft hyphens join them, joined letters come apart, and all lead back to the block', () => {
  const own = 'Roses areex\u00adtraordinary oﬃces';
  const reading = new ReadingText(paragraph('Roses are', 'break', 'ex\u00adtraor', 'dinary oﬃces'));
  expect(reading.text).toBe('Roses are extraordinary offices');
  const words = wordsOf(reading.text);
  const cases: [number, string][] = [
    [own.indexOf('are'), 'are'],
    [own.indexOf('ex'), 'extraordinary'],
    [own.indexOf('\u00ad'), 'extraordinary'],
    [own.indexOf('ﬃ'), 'offices'],
    [own.length, 'offices'],
  ];
  for (const [offset, word] of cases) {
    const range = wordAt(reading.text, words, reading.indexOf(offset))!;
    expect(reading.text.slice(range.start, range.end)).toBe(word);
    const block = reading.blockRange(range);
    expect(own.slice(block.start, block.end).replace('\u00ad', '').replace('ﬃ', 'ffi')).toBe(word);
    expect(reading.slice(block)).toBe(word);
  }
  expect(reading.slice({ start: 6, end: own.length })).toBe('are extraordinary offices');
});

test('a note’s mark is read only where nothing else is asked for', () => {
  const marked = paragraph('Rain fell.', '[1] ', 'Wind blew.');
  const cases: [number, number, string][] = [
    [0, 24, 'Rain fell. Wind blew.'],
    [5, 12, 'fell.'],
    [10, 13, '[1]'],
    [11, 12, '1'],
  ];
  for (const [start, end, text] of cases) {
    expect(ReadingText.around(marked, { start, end }).slice({ start, end })).toBe(text);
  }
  const { text } = new ReadingText(marked);
  const start = text.indexOf('Wind');
  expect(new ReadingText(marked).blockRange({ start, end: text.length })).toEqual({ start: 14, end: 24 });
});

test('a word keeps its marks and loses its quotes', () => {
  const cases: [string, string, string][] = [
    ['ที่นี่', 'th', 'ที่'],
    ['हिन्दी में', 'hi', 'हिन्दी'],
    ['cafe\u0301 noir', 'fr', 'cafe\u0301'],
    ['“Don’t!”', 'en', 'Don’t'],
    ['𠮷野家', 'ja', '𠮷'],
  ];
  for (const [text, language, word] of cases) {
    const range = wordAt(text, wordsOf(text, language), text.indexOf(word))!;
    expect(text.slice(range.start, range.end), text).toBe(word);
  }
  const text = 'one, two';
  expect(wordAt(text, wordsOf(text), 4)).toEqual({ start: 0, end: 3 });
  expect(wordAt('— —', wordsOf('— —'), 1)).toBeUndefined();
  expect(trimRange('a  b ', { start: 1, end: 5 })).toEqual({ start: 3, end: 4 });
});

test('hyphens join words, dashes and blanks part them', () => {
  const cases: [string, string, string | undefined][] = [
    ['The merry-go-round turned.', 'go', 'merry-go-round'],
    ['a ‘cat-o’-nine-tails’', 'nine', 'cat-o’-nine-tails'],
    ['her mother\u2011in\u2011law’s room', 'law’s', 'mother\u2011in\u2011law’s'],
    ['well-known, well-to-do', 'do', 'well-to-do'],
    ['five- or six-year', 'five', undefined],
    ['he said—she well–known--they', 'well', undefined],
    ['well-known they', 'they', undefined],
  ];
  for (const [text, part, whole] of cases) {
    const start = text.indexOf(part);
    const range = hyphenatedAround(text, { start, end: start + part.length });
    expect(range && text.slice(range.start, range.end), text).toBe(whole);
  }
});
