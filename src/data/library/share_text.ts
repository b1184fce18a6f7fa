/*
 * Builds a message of two or three lines: a headline of facts and slogan, the opening of the
 * description if there is one, and the download link. Missing facts stay empty strings until the
 * filters drop them, so no stray separator or blank line remains.
 */
import { siteOrigin } from '../../common/origins.ts';
import { importedBookAuthorForDisplay } from '../import/import_messages.ts';
import type { LibraryBook } from './library_book.ts';

const longestOpening = 80;

export interface ShareTextOptions {
  /** Absent: the book's own. */
  readonly description?: string | undefined;
  readonly english?: boolean;
}

/** What is sent to a friend about a book: what it is, how it begins, and where to get the app. */
export function buildShareText(
  book: LibraryBook,
  { description = book.description, english = false }: ShareTextOptions = {},
): string {
  const author = book.imported ? importedBookAuthorForDisplay(book.author.trim(), english) : book.author.trim();
  const level = book.cefr.trim();
  const facts = english
    ? [book.originalTitle, author, level && `Level ${level}`]
    : [chineseTitle(book), author, level && `难度 ${level}`];
  const slogan = english ? 'Read originals on Vuna' : '在 Vuna 读原著';
  const lines = [`${facts.filter(Boolean).join(' · ')} — ${slogan}`, _firstSentence(description)];
  return [...lines.filter(Boolean), `${siteOrigin}/download`].join('\n');
}

function chineseTitle({ displayTitle, title }: LibraryBook): string {
  return `《${displayTitle}》${title === displayTitle ? '' : title}`;
}

function _firstSentence(description: string): string {
  const text = description.trim();
  // The dot doesn't match a line break, so a heading without an end mark is skipped:
  // “标题\n第一句。第二句。” gives “第一句。”.
  const sentence = /.*?[。！？.!?]/.exec(text)?.[0];
  if (sentence !== undefined) return sentence.trim();
  // Without an end mark, 81 letters become the first 80 and an ellipsis.
  return text.length <= longestOpening ? text : `${text.slice(0, longestOpening).trim()}…`;
}
