import { clamp } from '../../../common/clamp.ts';
import type { TocEntry } from '../../../engine/book/book_info.ts';

/** A chapter and where it begins: a page, or a fraction of the book. */
export interface ChapterMark {
  readonly label: string;
  readonly start: number;
}

/** The entries that have a name and a known start, in the order of their starts. */
export function chapterMarks(
  toc: readonly TocEntry[],
  starts: readonly (number | undefined)[] | undefined,
): readonly ChapterMark[] {
  return toc
    .flatMap((entry, index) => {
      const [label, start] = [entry.label.trim(), starts?.[index]];
      return label === '' || start === undefined ? [] : [{ label, start }];
    })
    .sort((a, b) => a.start - b.start);
}

export interface BookScaleFields {
  readonly fraction: number;
  readonly chapterTitle: string;
  /** Of the text alone; unknown until the pages are counted. */
  readonly bodyPages: number | undefined;
  /** With the end-of-book page, where there is one. */
  readonly totalPages: number | undefined;
  readonly currentPage: number | undefined;
  readonly fractionChapters: readonly ChapterMark[];
  readonly pageChapters: readonly ChapterMark[];
}

/** The whole book laid along a slider from 0 to 1: by its pages once they are counted, else by its fractions. */
export class BookScale {
  constructor(readonly book: BookScaleFields) {}

  /** The number of pages on the slider; none while it goes by fractions. */
  get pages(): number | undefined {
    const { currentPage, totalPages = 0 } = this.book;
    return currentPage !== undefined && totalPages >= 1 ? totalPages : undefined;
  }

  get hasEndPage(): boolean {
    const { bodyPages } = this.book;
    return bodyPages !== undefined && this.pages === bodyPages + 1;
  }

  /** Where the reader is. */
  get position(): number {
    const { pages } = this;
    if (pages === undefined) return clamp(this.book.fraction, 0, 1);
    return pages === 1 ? 0 : clamp((this.book.currentPage! - 1) / (pages - 1), 0, 1);
  }

  pageAt(value: number): number | undefined {
    return this.pages === undefined ? undefined : Math.round(value * (this.pages - 1)) + 1;
  }

  isEndPageAt(value: number): boolean {
    return this.hasEndPage && this.pageAt(value) === this.pages;
  }

  /** How much of the text lies before this place; the last page of text has all of it, and so has the end page. */
  textShareAt(value: number): number {
    if (!this.hasEndPage) return value;
    const bodyPages = this.book.bodyPages!;
    return bodyPages === 1 ? 1 : clamp((this.pageAt(value)! - 1) / (bodyPages - 1), 0, 1);
  }

  chapterAt(value: number): string {
    const { pageChapters, fractionChapters, chapterTitle } = this.book;
    const page = this.pageAt(value);
    if (page !== undefined) return pageChapters.findLast(({ start }) => start <= page)?.label ?? '';
    return fractionChapters.findLast(({ start }) => start <= value)?.label ?? chapterTitle;
  }

  /** At the reader's own pace so far, held between half a minute and five minutes a page. */
  hoursLeftAt(value: number, secondsRead: number): number | undefined {
    const share = this.textShareAt(value);
    const pages = this.book.bodyPages ?? this.book.totalPages ?? 0;
    if (secondsRead <= 0 || pages <= 0 || share <= 0.005 || share >= 1) return undefined;
    const secondsPerPage = clamp(secondsRead / (share * pages), 30, 300);
    return Math.ceil(((1 - share) * pages * secondsPerPage) / 3600);
  }
}
