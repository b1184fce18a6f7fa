import { groupBy } from '../../../common/group_by.ts';
import type { Bookmark } from '../../../data/notes/bookmark.ts';
import type { TocEntry } from '../../../engine/book/book_info.ts';
import { Cfi } from '../../../engine/cfi/cfi.ts';

/** A bookmark with its place in the book, as far as that is known. */
export interface TocBookmark {
  readonly bookmark: Bookmark;
  readonly tocId: number | undefined;
  readonly page: number | undefined;
}

export interface ContentsInput {
  readonly entries: readonly TocEntry[];
  readonly bookmarks: readonly TocBookmark[];
  /** Ids of entries. */
  readonly collapsed: ReadonlySet<number>;
  /** The entry under which the current position gets its row. */
  readonly currentRowUnder: number | undefined;
  /** That row stands for this bookmark. */
  readonly addedBookmarkId: string | undefined;
}

/** Of the entry that a row shows or stands under. */
interface EntryPlace {
  readonly index: number;
  readonly depth: number;
}

export type ContentsRow = EntryPlace &
  (
    | { readonly kind: 'entry'; readonly entry: TocEntry; readonly hasChildren: boolean }
    | { readonly kind: 'bookmark'; readonly mark: TocBookmark }
    | { readonly kind: 'current' }
  );

/** The entries in sight, each followed by its bookmarks; bookmarks that belong to no entry come first. */
export function contentsRows(input: ContentsInput): readonly ContentsRow[] {
  const { entries, collapsed } = input;
  const ids = new Set<number | undefined>(entries.map(({ id }) => id));
  const marks = groupBy(
    inBookOrder(input.bookmarks.filter(({ bookmark }) => bookmark.id !== input.addedBookmarkId)),
    ({ tocId }) => (ids.has(tocId) ? tocId : undefined),
  );
  const bookmarkRows = (id: number | undefined, place: EntryPlace) =>
    (marks.get(id) ?? []).map((mark): ContentsRow => ({ kind: 'bookmark', mark, ...place }));

  const rows = bookmarkRows(undefined, { index: 0, depth: 0 });
  let hiddenBelow = Infinity;
  entries.forEach((entry, index) => {
    const { id, depth } = entry;
    if (depth > hiddenBelow) return;
    hiddenBelow = collapsed.has(id) ? depth : Infinity;
    const hasChildren = (entries[index + 1]?.depth ?? 0) > depth;
    rows.push({ kind: 'entry', entry, index, hasChildren, depth }, ...bookmarkRows(id, { index, depth }));
    if (id === input.currentRowUnder) rows.push({ kind: 'current', index, depth });
  });
  return rows;
}

/** One whose position can't be read goes before the first that is newer. */
function inBookOrder(marks: readonly TocBookmark[]): readonly TocBookmark[] {
  const parsed = marks.map((mark) => ({ mark, cfi: Cfi.tryParse(mark.bookmark.cfi) }));
  const sorted = parsed.filter(({ cfi }) => cfi).sort((a, b) => Cfi.compare(a.cfi!, b.cfi!));
  for (const unplaced of parsed.filter(({ cfi }) => !cfi)) {
    const newer = sorted.findIndex(({ mark }) => mark.bookmark.createdAt > unplaced.mark.bookmark.createdAt);
    sorted.splice(newer < 0 ? sorted.length : newer, 0, unplaced);
  }
  return sorted.map(({ mark }) => mark);
}

/** A bookmark's label without the chapter and the percentage in front of its text. */
export function bookmarkSnippet(label: string): string {
  const parts = label.split(' · ');
  const percentage = [1, 0].find((index) => parts.length > index + 1 && /^\d+%$/.test(parts[index]!));
  return percentage === undefined ? label : parts.slice(percentage + 1).join(' · ');
}
