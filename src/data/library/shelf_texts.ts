/*
 * Words a book's reading status and the notice about a clash of group names in the language of the
 * given context.
 */
import type { LanguageContext } from '../../common/app_language.ts';
import type { LibraryBook } from './library_book.ts';
import type { GroupConflict } from './library_state.ts';

/** How far the book has been read. */
export function shelfStatus({ isEnglish }: LanguageContext, book: LibraryBook): string {
  if (!isEnglish) return book.statusLabel;
  if (book.finishedAt) return 'Finished';
  // “Unread” needs both no progress and no position: a book with a position and a fraction of
  // 0.004 shows “0% read”.
  return book.fraction <= 0 && book.cfi === '' ? 'Unread' : `${Math.max(0, Math.round(book.fraction * 100))}% read`;
}

export function groupConflictText({ tr }: LanguageContext, { kind, name }: GroupConflict): string {
  return kind === 'merged'
    ? tr(`已与云端同名分组「${name}」合并`, `Merged with the group “${name}” in your account`)
    : tr(`组名「${name}」已存在，云端名称未改`, `A group is already named “${name}”. The name was not changed.`);
}
