import { BookDocument } from '../../src/engine/book/book_document.ts';
import { BookOpenException } from '../../src/engine/book/book_errors.ts';
import { splitHref } from '../../src/engine/dom/links.ts';
import { buildBookLocations, locateContents } from '../../src/engine/worker/book_locations.ts';
import { BookSearcher } from '../../src/engine/worker/book_searcher.ts';
import { SentenceIndex } from '../../src/engine/worker/sentence_index.ts';

/** Enough to meet each kind of page; some books have hundreds of sections. */
const sectionLimit = 15;

export interface Reading {
  readonly result: 'read' | 'refused';
  /** Of all that would have kept a reader waiting. */
  readonly longestStep: { readonly name: string; readonly seconds: number };
}

/** Reads a book as the app would. Throws on anything but a readable book or a refusal with its reason. */
export function readWholeBook(bytes: Uint8Array): Reading {
  let longestStep = { name: '', seconds: 0 };
  const timed = <Value>(name: string, step: () => Value): Value => {
    const start = performance.now();
    try {
      return step();
    } finally {
      const seconds = (performance.now() - start) / 1000;
      if (seconds > longestStep.seconds) longestStep = { name, seconds };
    }
  };
  const finish = <Value>(name: string, steps: Generator<unknown, Value>): Value => {
    for (;;) {
      const { done, value } = timed(name, () => steps.next());
      if (done) return value;
    }
  };

  let book: BookDocument;
  try {
    book = timed('open', () => BookDocument.open(bytes));
  } catch (error) {
    if (error instanceof BookOpenException) return { result: 'refused', longestStep };
    throw error;
  }
  const spine = book.info.spine.slice(0, sectionLimit);
  for (const { index } of spine) {
    const section = orRefusal(() => timed(`section ${index}`, () => book.section(index)));
    // The way to the page: a tree that can't be copied can't be shown.
    if (section) timed(`copy of section ${index}`, () => structuredClone([section.boxes, section.document.root]));
  }
  for (const { href } of book.info.toc.slice(0, 5)) orRefusal(() => book.bytesOf(splitHref(href).path));

  const part = { info: { ...book.info, spine }, section: (index: number) => book.section(index) };
  const locations = finish('locations', buildBookLocations(part));
  finish('contents', locateContents(part, locations));
  const sentences = new SentenceIndex(part);
  finish('sentences', sentences.build(book.info.language));
  const events = [...new BookSearcher(part).run('the', 1)];
  const cfi = events.find((event) => event.kind === 'batch')?.results[0]!.cfi;
  if (cfi && sentences.nav(cfi).index < 0) throw new Error(`no sentence at ${cfi}`);
  return { result: 'read', longestStep };
}

/** A damaged part may be refused with an error of our own. One of the language's means a mistake in the code. */
function orRefusal<Value>(read: () => Value): Value | undefined {
  try {
    return read();
  } catch (error) {
    if ([TypeError, RangeError, ReferenceError, SyntaxError].some((type) => error instanceof type)) throw error;
    return undefined;
  }
}
