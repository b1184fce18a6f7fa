import type { SectionModel } from '../book/section_model.ts';
import { CfiMapper } from '../cfi/cfi_mapper.ts';
import { pointInLeaf } from '../cfi/position_in_doc.ts';
import type { LeafBlock } from '../dom/section_text.ts';
import { BookContents } from './book_contents.ts';
import type { SearchEvent, SearchExcerpt, SearchResult } from './book_jobs.ts';
import { linearSections, readSection, type BookSections } from './book_sections.ts';
import { findMatches, fold, lettersOf, type TextMatch } from './searchable_text.ts';

const batchSize = 10;
const resultLimit = 100;
const excerptLength = 30;
/** Five times War and Peace. */
const heldLetters = 1 << 24;

/** Searches the text of a book. A new search ends the one before it. */
export class BookSearcher {
  private readonly _book: BookSections;
  private _running: number | undefined;
  /** The letters of sections already searched: readers type on, and most sections hold no hit. */
  private readonly _letters = new Map<number, string>();
  private _lettersLeft = heldLetters;

  constructor(book: BookSections) {
    this._book = book;
  }

  cancel(id: number): void {
    if (this._running === id) this._running = undefined;
  }

  run(query: string, id: number): Generator<SearchEvent> {
    this._running = id;
    return this._run(query, id);
  }

  private *_run(query: string, id: number): Generator<SearchEvent> {
    if (this._running !== id) return;
    const letters = fold(query.trim().replace(/\s+/g, ' '));
    if (letters === '') {
      yield { kind: 'done', id, truncated: false };
      return;
    }
    const { info } = this._book;
    const contents = new BookContents(info);
    let found = 0;
    for (const { index, done, total } of linearSections(info)) {
      const model = this._sectionWith(letters, index);
      let batch: SearchResult[] = [];
      for (const result of model ? searchSection(model, letters, contents) : []) {
        batch.push(result);
        if (++found === resultLimit) break;
        if (batch.length < batchSize) continue;
        yield { kind: 'batch', id, results: batch };
        if (this._running !== id) return;
        batch = [];
      }
      if (batch.length > 0) yield { kind: 'batch', id, results: batch };
      yield { kind: 'progress', id, done, total };
      if (this._running !== id) return;
      if (found === resultLimit) break;
    }
    yield { kind: 'done', id, truncated: found === resultLimit };
  }

  private _sectionWith(query: string, index: number): SectionModel | undefined {
    const known = this._letters.get(index);
    if (known !== undefined && !known.includes(query)) return undefined;
    const model = readSection(this._book, index);
    if (!model || known !== undefined) return model;
    const letters = model.text.leaves.map(({ paragraph }) => lettersOf(paragraph)).join('\n');
    if (letters.length <= this._lettersLeft) {
      this._lettersLeft -= letters.length;
      this._letters.set(index, letters);
    }
    return letters.includes(query) ? model : undefined;
  }
}

function* searchSection(model: SectionModel, letters: string, contents: BookContents): Generator<SearchResult> {
  const mapper = new CfiMapper(model.document, model.index);
  for (const leaf of model.text.leaves) {
    for (const match of findMatches(leaf.paragraph, letters)) {
      const label = contents.labelAt(model, { leaf: leaf.index, offset: match.start }) ?? '';
      yield { label, cfi: cfiOf(mapper, leaf, match), excerpt: excerptOf(match) };
    }
  }
}

function cfiOf(mapper: CfiMapper, leaf: LeafBlock, match: TextMatch): string {
  const start = pointInLeaf(leaf, match.start);
  const end = pointInLeaf(leaf, match.end, 'end');
  return mapper.fromRange(start.node, start.offset, end.node, end.offset);
}

function excerptOf({ before, match, after }: TextMatch): SearchExcerpt {
  const tidy = (text: string) => text.replaceAll('\u00ad', '').replace(/\s+/g, ' ');
  // Half of a character outside the basic plane shows as a box.
  const head = before.slice(-excerptLength).replace(/^[\udc00-\udfff]/, '');
  const tail = after.slice(0, excerptLength).replace(/[\ud800-\udbff]$/, '');
  return {
    before: (head.length < before.length ? '…' : '') + tidy(head),
    match: tidy(match),
    after: tidy(tail) + (tail.length < after.length ? '…' : ''),
  };
}
