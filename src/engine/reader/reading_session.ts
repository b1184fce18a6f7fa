/*
 * Builds the objects that serve one open book and joins them through a shared set of callbacks, so
 * that they needn't know the session. Once the first page is painted, `start` marks the book as
 * ready, reports the place and sets the slower work going. After that, arrivals at a place and
 * finished sections lead to repaints, reports and loading around the reader. Work that waits for a
 * frame first takes a check from `generations` and stops if the book or layout has changed by
 * then.
 */
import { prepareBookThread } from '../worker/book_thread.ts';
import { AutoPaging } from './auto/auto_paging.ts';
import { afterFrame } from './context/after_frame.ts';
import type { EngineContext } from './context/engine_context.ts';
import type { OpenBook } from './context/open_book.ts';
import type { SessionCalls } from './context/session_calls.ts';
import { MarkedRanges } from './pages/marked_ranges.ts';
import { Movement } from './pages/movement.ts';
import { Navigation } from './pages/navigation.ts';
import { PagePainting } from './pages/page_painting.ts';
import { PagePictures } from './pages/page_pictures.ts';
import { PageWalk } from './pages/page_walk.ts';
import { PageWindow } from './pages/page_window.ts';
import { Relayout } from './pages/relayout.ts';
import { PicturesAround } from './place/pictures_around.ts';
import { Position } from './place/position.ts';
import { SectionImages } from './place/section_images.ts';
import { Sections } from './place/sections.ts';
import { BookSearch } from './tables/book_search.ts';
import { LocationReporter } from './tables/location_reporter.ts';
import { LocationTable } from './tables/location_table.ts';
import { TocPages } from './tables/toc_pages.ts';
import { WholeBookCount } from './tables/whole_book_count.ts';
import { BookmarkLocator } from './text/bookmark_locator.ts';
import { TextFlashes } from './text/text_flashes.ts';
import { VisibleText } from './text/visible_text.ts';

/** One open book: its duties, and what follows when the reader has moved. Closing the book drops them all at once. */
export class ReadingSession {
  readonly book: OpenBook;
  readonly sections: Sections;
  readonly position: Position;
  readonly marks: MarkedRanges;
  readonly pictures: PagePictures;
  readonly window: PageWindow;
  readonly navigation: Navigation;
  readonly movement: Movement;
  readonly relayout: Relayout;
  readonly reporter: LocationReporter;
  readonly count: WholeBookCount;
  readonly tocPages: TocPages;
  readonly locations: LocationTable;
  readonly text: VisibleText;
  readonly flashes: TextFlashes;
  readonly bookmarks: BookmarkLocator;
  readonly search: BookSearch;
  readonly autoPaging: AutoPaging;
  private readonly _context: EngineContext;
  private readonly _images: SectionImages;

  constructor(context: EngineContext, book: OpenBook, turnPage: () => Promise<boolean>) {
    // Taken while this book is the open one, so a repaint asked for after another has replaced it
    // is dropped.
    const isOpen = context.generations.sameBook();
    // These closures look up their fields when called, not now. So they can be handed to objects
    // built before `reporter` or `relayout` exists, but a constructor below must not call them at
    // once.
    const calls: SessionCalls = {
      arrived: () => this._arrived(),
      scrolled: () => void this._images.fetch(),
      report: () => this.reporter.report(),
      repaint: (section) => {
        if (isOpen()) this.repaint(section);
      },
      turnPage,
      scrollByItself: (scrollsByItself) => this.relayout.change(context.geometry.value.copyWith({ scrollsByItself })),
    };
    this._context = context;
    this.book = book;

    // From here the order follows the dependencies: each object is passed ones that are already
    // built. Moving a line up may hand over an undefined field.
    const sections = (this.sections = new Sections(context, book));
    const position = (this.position = new Position(context, sections));
    this._images = new SectionImages(context, book, new PicturesAround(context, book, sections, position), calls);

    this.tocPages = new TocPages(context, book, sections);
    const count = (this.count = new WholeBookCount(context, book, sections, this.tocPages, calls));
    this.locations = new LocationTable(context, book, calls);
    this.reporter = new LocationReporter(context, book, sections, position, this.locations);
    this.search = new BookSearch(context, book);

    const walk = new PageWalk(context, sections, (section) => count.pagesIn(section));
    this.marks = new MarkedRanges(sections);
    const painting = new PagePainting(context, book, sections, this.marks, count, calls);
    this.pictures = new PagePictures(context, sections, position, walk, painting);
    this.window = new PageWindow(context, sections, position, walk, this.pictures);
    this.navigation = new Navigation(context, book, sections, position, count, calls);
    this.relayout = new Relayout(context, book, sections, position, this.pictures, this.navigation, calls);
    this.movement = new Movement(context, sections, position, this.window, this.relayout, calls);

    this.text = new VisibleText(context, book, sections, position, walk);
    this.flashes = new TextFlashes(context, book, sections, this.navigation, this.text);
    this.bookmarks = new BookmarkLocator(book, sections, this.navigation, count, this.text);
    this.autoPaging = new AutoPaging(context, position, this.movement, this.text, calls);
  }

  /** The first page is painted: shows it, and starts what a book does for itself. */
  start(title: string): void {
    // Must come before the report below, since the reporter stays silent until the book is ready.
    this._context.ready.value = true;
    void this._prepareAround();
    this._context.events.emit({ kind: 'ready', title });
    this.reporter.report();
    void this._startJobs();
  }

  /** Paints the pages anew, or those of one section. */
  repaint(section?: number): void {
    this.pictures.repaint(section);
    if (this._context.ready.value) void this.window.paintNeighbors();
  }

  /** A section is laid out to its end: its pictures can come, and the flow knows where it ends. */
  sectionCompleted(section: number): void {
    // First: what is painted then shows numbers that fit.
    this.count.check();
    // Another section's end leaves the reader's place alone, so `stayWithinFlow` is asked only for
    // the section being read.
    if (section === this.position.section && this.position.stayWithinFlow()) this.reporter.report();
    this._context.pagesChanged();
    // Before the first page shows, neighbors and pictures can wait: `start` prepares both through
    // `_prepareAround`.
    if (!this._context.ready.value) return;
    void this.window.paintNeighbors();
    void this._images.fetch();
  }

  dispose(): void {
    // Cancelling sends a message to the worker, so it comes before the worker is disposed of. The
    // layouts and images go last, after the objects that use them have been stopped.
    this.search.cancel();
    this.autoPaging.dispose();
    this.movement.dispose();
    this.pictures.dispose();
    this.book.worker.dispose();
    this.book.layouts.invalidateAll();
    this.book.images.clear();
  }

  /** The frame that shows the first page doesn't wait for them. */
  private async _startJobs(): Promise<void> {
    // Taken before the wait for a frame, during which the book may be closed.
    const isOpen = this._context.generations.sameBook();
    await afterFrame();
    // Stands before the check because it takes nothing from this book.
    prepareBookThread();
    if (!isOpen()) return;
    // Only the index matters; nobody waits for it.
    this.book.worker.buildSentenceIndex(this.book.language).cancel();
    void this.locations.request();
    void this.count.run();
  }

  private _arrived(): void {
    // A relayout is ended even when the book isn't ready. Its answer is kept until the last lines,
    // where it decides whether auto paging is told and the book counted again; a plain page turn
    // within the same layout needs neither.
    const hasOtherPages = this.relayout.end();
    this._context.highlights.clearAll();
    if (!this._context.ready.value) return;
    this.pictures.rebuildCurrent();
    this.reporter.report();
    void this._prepareAround();
    if (!hasOtherPages) return;
    this.autoPaging.pagesMoved();
    void this.count.run();
  }

  private async _prepareAround(): Promise<void> {
    // Has to be taken before the wait: a check made afterwards would compare the new layout with
    // itself, and sections would be evicted on behalf of an outdated call.
    const sameLayout = this._context.generations.sameLayout();
    void this.window.prepareAround();
    await afterFrame();
    if (!sameLayout()) return;
    // Text that scrolls has moved on by now.
    const { section } = this.position;
    // Eviction returns what it dropped, and the pictures of that go too. It runs before the
    // preloading, so both work from the same section.
    this.pictures.dropFar(this.sections.evictFar(section));
    this.sections.preloadAround(section);
    await this._images.fetch();
  }
}
