import { expect, test } from 'vitest';
import type { InlineItem, ParagraphBox } from '../box/boxes.ts';
import { ReadingText, trimRange, wordAt } from './reading_text.ts';
import type { Segment } from './text_segmenter.ts';

function paragraph(...items: (string | 'break')[]): ParagraphBox {
  return {
    kind: 'paragraph',
    items: items.map((text) => (text === 'break' ? { kind: 'break' } : { kind: 'text', text }) as InlineItem),
  } as unknown as ParagraphBox;
}

function wordsOf(text: string, language = 'en'): Segment[] {
  return Array.from(new Intl.Segmenter(language, { granularity: 'word' }).segment(text), (each) => ({
    start: each.index,
    end: each.index + each.segment.length,
    isWordLike: each.isWordLike ?? false,
  }));
}

test('breaks part words, soft hyphens join them, and both lead back to the block', () => {
  const own = 'Roses areex\u00adtraordinary';
  const reading = new ReadingText(paragraph('Roses are', 'break', 'ex\u00adtraor', 'dinary'));
  expect(reading.text).toBe('Roses are extraordinary');
  const words = wordsOf(reading.text);
  const cases: [number, string][] = [
    [own.indexOf('are'), 'are'],
    [own.indexOf('ex'), 'extraordinary'],
    [own.indexOf('\u00ad'), 'extraordinary'],
    [own.length, 'extraordinary'],
  ];
  for (const [offset, word] of cases) {
    const range = wordAt(reading.text, words, reading.indexOf(offset))!;
    expect(reading.text.slice(range.start, range.end)).toBe(word);
    const block = reading.blockRange(range);
    expect(own.slice(block.start, block.end).replace('\u00ad', '')).toBe(word);
    expect(reading.slice(block)).toBe(word);
  }
  expect(reading.slice({ start: 6, end: own.length })).toBe('are extraordinary');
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
