/*
 * Draws the table of contents as a flat list of rows: entries, their bookmarks and the current
 * position. contentsRows decides on each render which rows are in sight and in what order; this
 * component holds just the set of collapsed entries and turns rows into elements. Taps on entries
 * and bookmarks go out through the callbacks in the props. Rows are drawn in blocks, and a long
 * list is cut short in its first render.
 */
import { type CSSProperties, useDeferredValue, useState } from 'react';
import { groupBy } from '../../../common/group_by.ts';
import type { Bookmark } from '../../../data/notes/bookmark.ts';
import type { TocEntry } from '../../../engine/book/book_info.ts';
import { Icon } from '../../../ui/controls/icons.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import styles from './contents_list.module.css';
import { bookmarkSnippet, type ContentsRow, contentsRows, type TocBookmark } from './contents_rows.ts';
import { LongList } from './long_list.tsx';

/** Enough to fill a screen; the others follow a moment after the panel has opened. */
const firstRows = 24;
/** The browser skips blocks that are out of sight. It looks for each of them in every frame: single rows are too many. */
const entriesPerBlock = 16;
/** Deeper entries are not indented further, so that their titles keep some room. */
const deepestIndent = 6;

export interface ContentsListProps {
  readonly entries: readonly TocEntry[];
  /** In the order of the entries. */
  readonly tocPages: readonly (number | undefined)[] | undefined;
  /**
   * Marks the current entry and also decides where the row of the current position goes.
   */
  readonly currentTocId: number | undefined;
  readonly currentPage: number | undefined;
  readonly onSelectEntry: (entry: TocEntry) => void;
  readonly bookmarks?: readonly TocBookmark[];
  readonly onOpenBookmark?: (bookmark: Bookmark) => void;
  /** Without it the current position has no row. */
  readonly onToggleBookmark?: (() => void) | undefined;
  /** The bookmark that this row has added. */
  readonly addedBookmarkId?: string | undefined;
}

export function ContentsList(props: ContentsListProps) {
  const { entries, tocPages, currentTocId, bookmarks = [], onToggleBookmark, addedBookmarkId } = props;
  const { tr } = useViewContext();
  // Holds ids, not places in the list. Entries start out expanded.
  const [collapsed, setCollapsed] = useState<ReadonlySet<number>>(new Set());
  // The first render gets 24; React then renders again in the background with Infinity, for which
  // slice returns every row.
  const shownRows = useDeferredValue(Infinity, firstRows);
  // A position inside a collapsed entry has no row, because contentsRows adds it only after an
  // entry that it shows.
  const currentRowUnder = onToggleBookmark ? currentTocId : undefined;
  const rows = contentsRows({ entries, bookmarks, collapsed, currentRowUnder, addedBookmarkId });

  const toggle = (id: number) => {
    // A copy, since React skips an update that hands it the same set again.
    const next = new Set(collapsed);
    // delete returns false when the id was not there, which means that the entry was open and has
    // to be collapsed now.
    if (!next.delete(id)) next.add(id);
    setCollapsed(next);
  };

  const draw = (row: ContentsRow) => {
    // Each level adds 22 pixels up to level 6, so depth 8 gets 132 like depth 6.
    const indent: CSSProperties = { paddingLeft: Math.min(row.depth, deepestIndent) * 22 };
    if (row.kind === 'current') {
      // contentsRows leaves the added bookmark out of the bookmark rows, so this row has to show
      // that it exists.
      const isAdded = addedBookmarkId !== undefined;
      return (
        <div role="listitem" key="current" style={indent}>
          <button type="button" className={styles.current} data-testid="toc-add-bookmark" onClick={onToggleBookmark}>
            <span data-testid="toc-current-bookmark-icon">
              <Icon name={isAdded ? 'bookmark-added' : 'book'} size={18} />
            </span>
            <span className={styles.text}>
              {tr('当前读到', 'Current position')}
              <small>{isAdded ? tr('已添加书签', 'Bookmark added') : tr('添加书签', 'Add bookmark')}</small>
            </span>
            <span className={styles.page}>{props.currentPage}</span>
          </button>
        </div>
      );
    }
    if (row.kind === 'bookmark') {
      const { bookmark, page } = row.mark;
      // The prefix keeps bookmark keys apart from the entries' numeric ids and from "current"
      // among the siblings of a block.
      return (
        <div role="listitem" key={`bookmark-${bookmark.id}`} className={styles.row} style={indent}>
          <button
            type="button"
            className={styles.bookmark}
            data-testid={`toc-bookmark-${bookmark.id}`}
            onClick={() => props.onOpenBookmark?.(bookmark)}
          >
            <span className={styles.bookmarkIcon} data-testid={`toc-bookmark-icon-${bookmark.id}`}>
              <Icon name="bookmark" size={20} />
            </span>
            <span className={styles.text}>
              <span className={styles.twoLines} dir="auto">
                {bookmarkSnippet(bookmark.label) || tr('书签位置', 'Bookmark location')}
              </span>
              <small>{tr('点击回到原文', 'Tap to return to the text')}</small>
            </span>
            <span className={styles.page}>{page}</span>
          </button>
        </div>
      );
    }
    // row.index is the place in the full list of entries, not among the visible rows. The page
    // looked up with it below therefore stays right when entries above are collapsed.
    const { entry } = row;
    const title = entry.label || tr('（无标题）', '(Untitled)');
    // Folding and opening are two separate buttons, so a tap on the arrow doesn't leave the
    // contents.
    return (
      <div role="listitem" key={entry.id} className={styles.row} style={indent}>
        {row.hasChildren && (
          <button
            type="button"
            className={styles.toggle}
            aria-label={title}
            aria-expanded={!collapsed.has(entry.id)}
            data-testid={`toc-expand-${entry.id}`}
            onClick={() => toggle(entry.id)}
          >
            <Icon name={collapsed.has(entry.id) ? 'chevron-right' : 'chevron-down'} size={16} />
          </button>
        )}
        <button
          type="button"
          className={styles.entry}
          aria-current={entry.id === currentTocId}
          data-testid={`toc-item-${entry.id}`}
          onClick={() => props.onSelectEntry(entry)}
        >
          <span className={`${styles.text} ${styles.twoLines}`} dir="auto">
            {title}
          </span>
          <span className={styles.page}>{tocPages?.[row.index]}</span>
        </button>
      </div>
    );
  };

  // Blocks go by the entry's index, which its bookmarks and the position row share. They stay in
  // its block, which can thus exceed 16 rows, and collapsing moves no entry to another block:
  // entry 17 is in block 1 whatever is hidden before it.
  const blocks = groupBy(rows.slice(0, shownRows), ({ index }) => Math.floor(index / entriesPerBlock));
  // Blocks differ in length, so each passes its own number of rows to the stylesheet as --rows.
  return (
    <LongList testId="toc-list">
      {[...blocks].map(([key, block]) => (
        <div key={key} className={styles.block} style={{ '--rows': block.length }}>
          {block.map(draw)}
        </div>
      ))}
    </LongList>
  );
}
