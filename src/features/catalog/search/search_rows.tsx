/*
 * Draws the rows of the search: matches on the shelf, suggestions from the catalogue and authors
 * among the results. All of them go through SearchSuggestRow, which takes the tap, and put their
 * words into TwoLines. From there the query reaches splitAtQuery, which decides what is marked.
 * The rows hold no state; the caller passes the query and the callbacks.
 */
import type { ReactNode } from 'react';
import { ScopedCover } from '../../../app/scoped_cover.tsx';
import { cssColor } from '../../../common/color.ts';
import { englishCount } from '../../../common/format/english_count.ts';
import type { DiscoverAuthor } from '../../../data/catalog/catalog_models.ts';
import type { LibraryBook } from '../../../data/library/library_book.ts';
import { Icon } from '../../../ui/controls/icons.tsx';
import { Tappable } from '../../../ui/controls/tappable.tsx';
import { AppPalette } from '../../../ui/palette.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { splitAtQuery } from './search_match.ts';
import type { SearchSuggestItem } from './search_replies.ts';
import styles from './search_rows.module.css';

interface RowProps {
  readonly onTap: () => void;
  readonly testId?: string;
}

export function SearchSuggestRow({ onTap, testId, children }: RowProps & { readonly children: ReactNode }) {
  return (
    <Tappable className={styles.row} onTap={onTap} testId={testId}>
      {children}
    </Tappable>
  );
}

export interface SearchShelfSuggestRowProps {
  readonly book: LibraryBook;
  readonly query: string;
  readonly onOpen: (book: LibraryBook) => void;
}

/**
 * The title comes second only beside a Chinese one; otherwise the empty string drops that line. A
 * book can also match by its author, who isn't shown, so a row may stand here with nothing marked.
 */
export function SearchShelfSuggestRow({ book, query, onOpen }: SearchShelfSuggestRowProps) {
  const { tr } = useViewContext();
  return (
    <SearchSuggestRow testId={`search-shelf-${book.id}`} onTap={() => onOpen(book)}>
      <SmallCover url={book.coverUrl} />
      <TwoLines first={book.displayTitle} second={book.titleZh === '' ? '' : book.title} query={query} />
      <span className={styles.badge}>{tr('书架', 'Bookshelf')}</span>
    </SearchSuggestRow>
  );
}

export interface SearchApiSuggestRowProps extends RowProps {
  readonly item: SearchSuggestItem;
  readonly query: string;
}

/**
 * Any type but author and category gets a cover, as a book does, so an unknown type still has a
 * complete row.
 */
export function SearchApiSuggestRow({ item, query, ...row }: SearchApiSuggestRowProps) {
  const { type, id, text, sub, coverUrl } = item;
  const { tr } = useViewContext();
  // Empty for all but authors. It stands at the end of the row and also fills the second line when
  // the item has no sub.
  const role = type === 'author' ? tr('作者', 'Author') : '';
  return (
    <SearchSuggestRow {...row}>
      {type === 'author' && <AuthorInitial id={id} name={text} size={36} />}
      {type === 'category' && (
        <span className={styles.icon}>
          <Icon name="category" size={22} />
        </span>
      )}
      {type !== 'author' && type !== 'category' && <SmallCover url={coverUrl} />}
      <TwoLines first={text} second={sub || role} query={query} />
      {role !== '' && <span className={styles.aside}>{role}</span>}
    </SearchSuggestRow>
  );
}

/**
 * Passes an empty query, for which splitAtQuery finds nothing, so names among the results carry no
 * mark. A count of 0 works is left out.
 */
export function SearchAuthorRow({ author, onTap }: RowProps & { readonly author: DiscoverAuthor }) {
  const { id, name, nameOrig, works } = author;
  const { tr } = useViewContext();
  return (
    <SearchSuggestRow testId={`search-result-author-${id}`} onTap={onTap}>
      <AuthorInitial id={id} name={name} size={40} />
      <TwoLines first={name} second={nameOrig} query="" />
      {works > 0 && <span className={styles.aside}>{tr(`${works} 部作品`, englishCount(works, 'work'))}</span>}
    </SearchSuggestRow>
  );
}

function TwoLines({ first, second, query }: Readonly<Record<'first' | 'second' | 'query', string>>) {
  return (
    <div className={styles.lines}>
      <HighlightText text={first} query={query} />
      {second !== '' && <HighlightText text={second} query={query} />}
    </div>
  );
}

function HighlightText({ text, query }: { readonly text: string; readonly query: string }) {
  // Without a match the whole text becomes the part before, and the other two are undefined, which
  // React draws as nothing. "Stone Soup" with "soup" gives "Stone ", "Soup" and "".
  const [before, found, after] = splitAtQuery(text, query) ?? [text];
  return (
    <p>
      {before}
      {found && <mark>{found}</mark>}
      {after}
    </p>
  );
}

/**
 * Hidden from screen readers, since the lines beside it already tell what the row is.
 */
function SmallCover({ url }: { readonly url: string }) {
  return (
    <div className={styles.cover} aria-hidden="true">
      <ScopedCover coverUrl={url} />
    </div>
  );
}

function AuthorInitial({ id, name, size }: { readonly id: string; readonly name: string; readonly size: number }) {
  // Destructuring a string takes a whole code point, so a character outside the basic plane isn't
  // cut in half as name[0] would do. An empty name gives '?'.
  const [initial = '?'] = name;
  const style = { width: size, height: size, background: cssColor(AppPalette.authorTint(id)) };
  return (
    <span className={styles.initial} style={style} aria-hidden="true">
      {initial}
    </span>
  );
}
