import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { corpus, corpusBook } from '../../../tools/corpus.ts';
import type { InlineText } from '../box/boxes.ts';
import type { RElement } from '../dom/node_tree.ts';
import { BookDocument } from './book_document.ts';
import { BookOpenException } from './book_errors.ts';
import type { SectionModel } from './section_model.ts';

/** Enough of a long book to meet its every kind of page. */
const sectionsPerBook = 15;

/** Its sections are in a format that no reader shows, or packed in a way that books may not be. */
const refused = new Set(['ocf-zip-comp.epub']);
const unreadable = new Set(['pub-foreign_bad-fallback.epub']);

const folders = ['w3c', 'idpf', 'samples', 'books'];

test.skipIf(!corpus).each(folders)('every book of %s opens and its text agrees', (folder) => {
  for (const name of epubs(folder)) {
    if (refused.has(name)) {
      expect(() => BookDocument.open(corpusBook(join(folder, name)))).toThrow(BookOpenException);
      continue;
    }
    const book = BookDocument.open(corpusBook(join(folder, name)));
    expect(book.info.toc.length, name).toBeGreaterThan(0);
    const step = Math.ceil(book.info.spine.length / sectionsPerBook);
    for (let index = 0; index < book.info.spine.length; index += step) {
      if (unreadable.has(name)) expect(() => book.section(index)).toThrow();
      else checkText(book.section(index), `${name} ${index}`);
    }
  }
});

test.skipIf(!corpus)('a book with mistakes is read as far as it goes, or refused with a reason', () => {
  let read = 0;
  for (const name of epubs('mistakes')) {
    let book: BookDocument;
    try {
      book = BookDocument.open(corpusBook(join('mistakes', name)));
    } catch (error) {
      expect(error, name).toMatchObject({ name: 'BookOpenException', code: 'invalid' });
      continue;
    }
    for (const { index, href } of book.info.spine) {
      if (href === '') continue;
      checkText(book.section(index), `${name} ${href}`);
      read++;
    }
  }
  expect(read).toBeGreaterThan(450);
});

function epubs(folder: string): string[] {
  return readdirSync(join(corpus!, folder)).filter((name) => name.endsWith('.epub'));
}

/** Leaves, boxes and runs tell the same text, and every character knows where it stands in the source. */
function checkText({ boxes, text, document }: SectionModel, where: string): void {
  const paragraphs = boxes.flatMap((box) => {
    if (box.kind === 'table') return box.rows.flatMap((row) => row.cells.map((cell) => cell.content));
    return box.kind === 'paragraph' ? [box] : [];
  });
  expect(
    paragraphs.map((paragraph) => paragraph.leaf),
    where,
  ).toEqual(text.leaves.map((leaf) => leaf.index));

  const seen = new Set<unknown>();
  paragraphs.forEach(({ items }, i) => {
    const runs = items.filter((item) => item.kind === 'text');
    expect(runs.map((run) => run.text).join(''), where).toBe(text.leaves[i]!.text);
    for (const run of runs) {
      expect(run.text, where).not.toBe('');
      if (run.rawStart < 0) continue;
      expect(seen.has(run.node), `${where}: a node in two runs`).toBe(false);
      seen.add(run.node);
      expect(rootOf(run.node.parent), where).toBe(document.root);
      checkOffsets(run, where);
    }
  });
}

function checkOffsets({ text, node, rawStart, rawOffsets }: InlineText, where: string): void {
  const fail = (reason: string) =>
    expect.unreachable(`${where}: ${reason} in ${JSON.stringify(node.text.slice(0, 80))}`);
  if (rawStart !== 0) fail('a run that starts late');
  if (!rawOffsets) {
    if (text.length !== node.text.length) fail('characters without offsets');
    return;
  }
  if (rawOffsets.length !== text.length + 1 || rawOffsets[0] !== 0 || rawOffsets.at(-1) !== node.text.length) {
    fail('offsets that miss the ends');
  }
  for (let i = 1; i < text.length; i++) {
    const raw = rawOffsets[i]!;
    if (raw <= rawOffsets[i - 1]!) fail('offsets out of order');
    if (text[i] !== node.text[raw] && !/\s/.test(text[i]! + node.text[raw]!)) fail('a character at another place');
  }
}

function rootOf(element: RElement): RElement {
  let root = element;
  while (root.parent) root = root.parent;
  return root;
}
