import type { LanguageContext } from '../../../common/app_language.ts';
import type { LibraryBook } from '../../../data/library/library_book.ts';
import { isImportedBook } from '../../../data/records/book_key.ts';

/** A book in one of the reader's lists. It keeps both titles, so that a change of language needs no new load. */
export interface ListedBook {
  /** The catalogue's id, or an imported book's own. */
  readonly id: string;
  readonly title: string;
  readonly titleZh: string;
  readonly coverUrl: string;
}

export function listedBook({ id, bookId, title, titleZh, coverUrl }: LibraryBook): ListedBook {
  return { id: bookId ?? id, title, titleZh, coverUrl };
}

export function hasTitle({ title, titleZh }: ListedBook): boolean {
  return (title + titleZh).trim() !== '';
}

/** Takes from the other what the book lacks of title and cover. */
export function completed<T extends ListedBook>(book: T, other: Omit<ListedBook, 'id'>): T {
  const { title, titleZh } = hasTitle(book) ? book : other;
  return { ...book, title, titleZh, coverUrl: book.coverUrl || other.coverUrl.trim() };
}

export function shownTitle({ isEnglish, tr }: LanguageContext, book: ListedBook): string {
  const [title, titleZh] = [book.title.trim(), book.titleZh.trim()];
  const fallback = isImportedBook(book.id) ? tr('导入的书', 'Imported book') : tr('未知书籍', 'Unknown book');
  return (isEnglish ? title || titleZh : titleZh || title) || fallback;
}
