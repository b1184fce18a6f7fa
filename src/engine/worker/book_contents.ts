import type { BookInfo, TocEntry } from '../book/book_info.ts';
import type { SectionModel } from '../book/section_model.ts';
import { compareLeafPositions } from '../cfi/position_in_doc.ts';
import { placeOfFragment, type ReadingPlace } from '../cfi/reading_place.ts';
import { splitHref } from '../dom/links.ts';

interface ChapterStart {
  readonly entry: TocEntry;
  readonly place: ReadingPlace;
}

const top: ReadingPlace = { leaf: 0, offset: 0 };

/** A book's contents by the places that its entries lead to. One file may hold many chapters, or part of one. */
export class BookContents {
  readonly entries: readonly TocEntry[];
  /** Spine index of each entry; -1 for one that leads to no section. */
  readonly sections: readonly number[];
  private readonly _starts = new WeakMap<SectionModel, readonly ChapterStart[]>();

  constructor({ spine, toc }: BookInfo) {
    this.entries = toc;
    const sections = new Map<string, number>();
    for (const { href, index } of spine) if (!sections.has(href)) sections.set(href, index);
    this.sections = toc.map(({ href }) => sections.get(splitHref(href).path) ?? -1);
  }

  /** The last entry at or before the place; of several at one place the deepest. */
  entryAt(model: SectionModel, place = top): TocEntry | undefined {
    return this._lastAt(model, place, () => true);
  }

  /** The name of the chapter that the place lies in. An entry without a name leaves the one before it. */
  labelAt(model: SectionModel, place: ReadingPlace): string | undefined {
    return this._lastAt(model, place, ({ label }) => label.trim() !== '')?.label.trim();
  }

  private _lastAt(model: SectionModel, at: ReadingPlace, counts: (entry: TocEntry) => boolean): TocEntry | undefined {
    const own = this._startsIn(model).findLast(
      ({ entry, place }) => counts(entry) && compareLeafPositions(place, at) <= 0,
    );
    if (own) return own.entry;
    let before: TocEntry | undefined;
    let nearest = 0;
    for (const [i, entry] of this.entries.entries()) {
      const section = this.sections[i]!;
      if (section < nearest || section >= model.index || !counts(entry)) continue;
      before = entry;
      nearest = section;
    }
    return before;
  }

  /** In the order of the text. */
  private _startsIn(model: SectionModel): readonly ChapterStart[] {
    let starts = this._starts.get(model);
    if (starts) return starts;
    const entries = this.entries.filter((_, i) => this.sections[i] === model.index);
    const found = entries.flatMap((entry) => startOf(model, entry) ?? []);
    // An entry that names nothing in the section leads to its top, and is better than another section's.
    starts = found.length > 0 ? found : entries.slice(0, 1).map((entry) => ({ entry, place: top }));
    starts = starts.toSorted((a, b) => compareLeafPositions(a.place, b.place) || a.entry.depth - b.entry.depth);
    this._starts.set(model, starts);
    return starts;
  }
}

function startOf(model: SectionModel, entry: TocEntry): ChapterStart | undefined {
  const { fragment } = splitHref(entry.href);
  if (!fragment) return { entry, place: top };
  const place = placeOfFragment(model, fragment);
  return place && { entry, place };
}
