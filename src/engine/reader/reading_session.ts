import { prepareBookThread } from '../worker/book_thread.ts';
import { AnnotationMarks } from './annotation_marks.ts';
import { AutoPaging } from './auto_paging.ts';
import { BookSearch } from './book_search.ts';
import { Bookmarks } from './bookmarks.ts';
import type { EngineContext } from './engine_context.ts';
import { LocationReporter } from './location_reporter.ts';
import { LocationTable } from './location_table.ts';
import { Movement } from './movement.ts';
import { Navigation } from './navigation.ts';
import type { OpenBook } from './open_book.ts';
import { PagePainting } from './page_painting.ts';
import { PagePictures } from './page_pictures.ts';
import { PageWalk } from './page_walk.ts';
import { PageWindow } from './page_window.ts';
import { Position } from './position.ts';
import { Relayout } from './relayout.ts';
import { SectionImages } from './section_images.ts';
import { Sections } from './sections.ts';
import { TextFlashes } from './text_flashes.ts';
import { TocPages } from './toc_pages.ts';
import { VisibleText } from './visible_text.ts';
import { WholeBookCount } from './whole_book_count.ts';

/** One open book: its duties, and what follows when the reader has moved. Closing the book drops them all at once. */
export class ReadingSession {
  readonly book: OpenBook;
  readonly sections: Sections;
  readonly position: Position;
  readonly marks: AnnotationMarks;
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
  readonly bookmarks: Bookmarks;
  readonly search: BookSearch;
  readonly autoPaging: AutoPaging;
  private readonly _context: EngineContext;
  private readonly _images: SectionImages;

  constructor(context: EngineContext, book: OpenBook, turnPage: () => Promise<boolean>) {
    const arrived = () => this._arrived();
    this._context = context;
    this.book = book;
    const sections = new Sections(context, book);
    const position = new Position(context, sections);
    const tocPages = new TocPages(context, book, sections);
    const count = new WholeBookCount(context, book, sections, tocPages, () => this.repaint());
    const walk = new PageWalk(context, sections, (section) => count.pagesIn(section));
    const marks = new AnnotationMarks(sections);
    const painting = new PagePainting(context, book, sections, marks, count);
    const pictures = new PagePictures(context, sections, position, walk, painting);
    const window = new PageWindow(context, sections, position, walk, pictures);
    const navigation = new Navigation(context, book, sections, position, count, arrived);
    const reporter = new LocationReporter(context, book, sections, position);
    const text = new VisibleText(context, book, sections, position, walk);
    const movement = new Movement(context, sections, position, window, {
      onArrived: arrived,
      onSettled: () => this._settled(),
    });
    this.sections = sections;
    this.position = position;
    this.tocPages = tocPages;
    this.count = count;
    this.marks = marks;
    this.pictures = pictures;
    this.window = window;
    this.navigation = navigation;
    this.reporter = reporter;
    this.text = text;
    this.movement = movement;
    this.relayout = new Relayout(context, book, sections, position, pictures, navigation, () => this._laidOutAnew());
    this.locations = new LocationTable(context, book, (locations) => reporter.useLocations(locations));
    this.flashes = new TextFlashes(context, book, sections, navigation, text);
    this.bookmarks = new Bookmarks(context, book, sections, navigation, count, text);
    this.search = new BookSearch(context, book);
    this.autoPaging = new AutoPaging(context, position, movement, text, turnPage, (scrolls) => this._scrollByItself(scrolls));
    this._images = new SectionImages(context, book, sections, position, (section) => this.repaint(section));
  }

  /** The first page is painted: shows it, and starts what a book does for itself. */
  start(title: string): void {
    this._context.ready.value = true;
    void this._prepareAround();
    this._context.events.emit({ kind: 'ready', title });
    this.reporter.report();
    prepareBookThread();
    // Only the index matters; nobody waits for it.
    this.book.worker.buildSentenceIndex(this.book.language).cancel();
    void this.locations.request();
    void this.count.run();
  }

  /** Paints the pages anew, or those of one section. */
  repaint(section?: number): void {
    this.pictures.repaint(section);
    if (this._context.ready.value) void this.window.paintNeighbors();
  }

  /** A section is laid out to its end: its pictures can come, and the flow knows where it ends. */
  sectionCompleted(section: number): void {
    if (section === this.position.section && this.position.stayWithinFlow()) this.reporter.report();
    this._context.pagesChanged();
    if (!this._context.ready.value) return;
    void this.window.paintNeighbors();
    void this._images.fetch();
  }

  dispose(): void {
    this.search.cancel();
    this.autoPaging.dispose();
    this.movement.dispose();
    this.pictures.dispose();
    this.book.worker.dispose();
    this.book.layouts.invalidateAll();
    this.book.images.clear();
    this.book.fonts.clear();
  }

  private _arrived(): void {
    this.relayout.end();
    this._context.highlights.clearHit();
    this.pictures.rebuildCurrent();
    this.reporter.report();
    if (this._context.ready.value) void this._prepareAround();
  }

  private _laidOutAnew(): void {
    this._arrived();
    this.autoPaging.pagesMoved();
    void this.count.run();
  }

  private _settled(): void {
    this.reporter.report();
    void this._images.fetch();
  }

  private async _prepareAround(): Promise<void> {
    const { section, moves } = this.position;
    const sameLayout = this._context.generations.sameLayout();
    void this.window.prepareAround();
    await this._context.afterFrame();
    if (!sameLayout() || this.position.moves !== moves) return;
    this.pictures.dropFar(this.sections.evictFar(section));
    this.sections.preloadAround(section);
    await this._images.fetch();
  }

  private _scrollByItself(scrollsByItself: boolean): void {
    this.relayout.change(this._context.geometry.value.copyWith({ scrollsByItself }));
  }
}
