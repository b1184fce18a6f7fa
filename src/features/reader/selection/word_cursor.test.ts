import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { testBook } from '../../../engine/book/testing/test_book.ts';
import { passTime, TestReader, whileTimePasses } from '../../../engine/reader/testing/reader_in_tests.ts';
import { ReaderSettings } from '../../../engine/settings/reader_settings.ts';
import { setUpSkia } from '../../../skia/testing/skia_in_tests.ts';
import { TextSelection } from './text_selection.ts';
import { type CursorMove, WordCursor } from './word_cursor.ts';

setUpSkia();

const on: CursorMove = { by: 'word', step: 1 };
const back: CursorMove = { by: 'word', step: -1 };
const down: CursorMove = { by: 'line', step: 1 };
const up: CursorMove = { by: 'line', step: -1 };
let reader: TestReader;
let text: TextSelection;
let cursor: WordCursor;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  reader = new TestReader();
  text = new TextSelection(reader.engine, () => {});
  cursor = new WordCursor(reader.engine, text);
});

afterEach(async () => {
  cursor.dispose();
  text.dispose();
  reader.engine.dispose();
  await passTime(20);
  vi.useRealTimers();
});

async function showIn(body: string, settings: Partial<ReaderSettings> = {}): Promise<void> {
  reader.engine.applySettings(new ReaderSettings(settings));
  await reader.open(testBook([body]));
  await reader.settle();
  cursor.show();
  await passTime(0);
}

function walk(): string[] {
  const met: string[] = [];
  do met.push(cursor.stop!.isLink ? `[${cursor.stop!.text}]` : cursor.stop!.text);
  while (cursor.move(on));
  return met;
}

async function turn(step: 1 | -1): Promise<void> {
  await whileTimePasses(cursor.turn(step));
  await reader.settle();
}

test.each([
  ['words without their marks', '<p>“Well, it’s ex\u00adtra<br/>fine.”</p>', ['Well', 'it’s', 'extra', 'fine']],
  [
    'a link as a whole, also one that sticks to a word or has no letter',
    '<p>Rain<a href="#n">1</a> fell<a href="#n">*</a> <a href="#m">see <i>there</i></a></p>',
    ['Rain', '[1]', 'fell', '[*]', '[see there]'],
  ],
  [
    'pictures that are links, alone or within the text',
    '<p>See<a href="#n"><img src="n.png" width="9" height="9"/></a> it</p><a href="#m"><img src="m.png" alt="Map"/></a>',
    ['See', '[]', 'it', '[Map]'],
  ],
  ['a table, cell by cell', '<table><tr><td>one<br/>two</td><td>three</td></tr></table>', ['one', 'two', 'three']],
])('it stops at %s', async (_, body, stops) => {
  await showIn(body);
  expect(walk()).toEqual(stops);
});

test('up and down keep to the column, and a raised mark is no line of its own', async () => {
  await showIn('<p>aaa bbb ccc<sup><a href="#n">1</a></sup></p><p>ddd eee fff</p><p>ggg</p>');
  const met = [on, down, down, down, up, up].map((move) => cursor.move(move) && cursor.stop!.text);
  expect(met).toEqual(['bbb', 'eee', 'ggg', false, 'ddd', 'aaa']);
});

test('a selection grows from its first word either way, and ends with a plain move', async () => {
  await showIn('<p>one two three</p><p>four</p>');
  cursor.move(on);
  const selected = [on, on, on, up, back].map((move) => (cursor.select(move), text.selection?.text));
  expect(selected).toEqual(['two', 'two three', 'two three\nfour', 'one two', 'one two']);
  cursor.move(on);
  expect([text.selection, cursor.isSelecting, cursor.stop!.text]).toEqual([undefined, false, 'two']);
});

test.each(['slide', 'scroll'] as const)('it meets every word once, screen after screen: %s', async (pageMode) => {
  const words = Array.from({ length: 900 }, (_, i) => `w${i}`);
  await showIn(`<p>${words.join(' ')}</p>`, { pageMode });
  const met = walk();
  await turn(1);
  met.push(...walk());
  const last = met.at(-1);
  await turn(1);
  met.push(...walk());
  expect(met).toEqual(words.slice(0, met.length));
  await turn(-1);
  expect(cursor.stop!.text).toBe(last);
});
