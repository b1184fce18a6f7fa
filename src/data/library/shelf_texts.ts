import type { LanguageContext } from '../../common/app_language.ts';
import type { LibraryBook } from './library_book.ts';
import type { GroupConflict } from './library_state.ts';

/** How far the book has been read. */
export function shelfStatus({ isEnglish }: LanguageContext, book: LibraryBook): string {
  if (!isEnglish) return book.statusLabel;
  if (book.finishedAt) return 'Finished';
  return book.fraction <= 0 && book.cfi === '' ? 'Unread' : `${Math.max(0, Math.round(book.fraction * 100))}% read`;
}

export function groupConflictText({ tr }: LanguageContext, { kind, name }: GroupConflict): string {
  return kind === 'merged'
    ? tr(`已与云端同名分组「${name}」合并`, `Merged with the group “${name}” in your account`)
    : tr(`组名「${name}」已存在，云端名称未改`, `A group is already named “${name}”. The name was not changed.`);
}

/** The English of the messages that a `LibraryOfflineException` carries. */
export const englishLibraryMessages: ReadonlyMap<string, string> = new Map([
  ['网络不可用', 'No network connection.'],
  ['使用指南移除失败，请重试', 'Could not remove the user guide. Try again.'],
  ['分组保存失败，请重试', 'Could not save the group. Try again.'],
  ['组名须为 1～20 个字符', 'Group names must have 1–20 characters.'],
  ['分组数量已达上限', 'You have reached the group limit.'],
  ['分组不存在', 'Group not found.'],
  ['组名已存在', 'A group already has this name.'],
]);
