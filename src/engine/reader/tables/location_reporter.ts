/*
 * Puts together a description of the reader's place from the position, the section's model and
 * layout, and the location table. `report` stores it and sends it out, while `present` builds a
 * fresh one without doing either. Parts that can't be known yet are left empty, so a report
 * needn't wait for the section or the table.
 */
import { cfiOfPlace, fractionOfPlace } from '../../cfi/reading_place.ts';
import { locationPage } from '../../worker/book_locations.ts';
import type { EngineContext } from '../context/engine_context.ts';
import type { Location } from '../context/location.ts';
import type { OpenBook } from '../context/open_book.ts';
import { fractionOfBook } from '../place/book_fraction.ts';
import type { Position } from '../place/position.ts';
import type { Sections } from '../place/sections.ts';
import type { LocationTable } from './location_table.ts';

/** Says where the reader is. */
export class LocationReporter {
  private _last: Location | undefined;

  constructor(
    private readonly _context: EngineContext,
    private readonly _book: OpenBook,
    private readonly _sections: Sections,
    private readonly _position: Position,
    private readonly _table: LocationTable,
  ) {}

  get last(): Location | undefined {
    return this._last;
  }

  /** Also while the text scrolls, which `last` follows only once it rests. */
  get present(): Location | undefined {
    return this._context.ready.value ? this._build() : undefined;
  }

  /** Nothing while the book's first page isn't shown yet. */
  report(): void {
    if (!this._context.ready.value) return;
    // Stored before it is sent, so a listener that reads `last` gets the location it is being told
    // about.
    this._last = this._build();
    this._context.relocates.emit(this._last);
  }

  private _build(): Location {
    const { section, place } = this._position;
    const { locations } = this._table;
    const model = this._sections.model(section);
    const chapter = model && this._book.contents.entryAt(model, place);
    const layout = this._sections.layout(section);
    // Both or nothing: without them the `cfi` is empty, the fraction is that of the section's
    // start, and the location numbers are undefined.
    const known = model && place ? { model, place } : undefined;
    // Flowing text has no page numbers. Otherwise the page counts from one: index 4 of 12 pages
    // gives page 5 of 12.
    const paged = layout && !this._context.geometry.value.flowing ? layout : undefined;
    // The zeros only let the destructuring succeed; without a place, the location isn't looked up.
    const { leaf: block, offset } = place ?? { leaf: 0, offset: 0 };
    return {
      cfi: known ? cfiOfPlace(known.model, this._sections.mapper(known.model), known.place) : '',
      fraction: fractionOfBook(this._book.info, section, known ? fractionOfPlace(known.model, known.place) : 0),
      sectionIndex: section,
      tocId: chapter?.id,
      chapterTitle: chapter?.label.trim() || undefined,
      page: paged && this._position.page + 1,
      pageCount: paged?.pages.length,
      location: known && locations && locationPage(locations, { section, block, offset }),
      locationTotal: known && locations?.total,
      layoutSignature: this._sections.spec.signature,
    };
  }
}
