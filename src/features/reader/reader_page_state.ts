/*
 * Builds the objects that run one open book, feeds them events and ends them. The constructor
 * makes them in dependency order around a shared `reading` and `situation`; `start` then
 * subscribes to the owner, app lifecycle, navigator and engine, and opens the book. Engine events
 * are dispatched by kind in `_onEngineEvent`, while relocations go to `place`, whose moves come
 * back through `_onMove`. What needs ending is gathered in `_duties`, which the end of the owner
 * or a closing route may dispose of before the screen itself is disposed.
 */
import { AppScope } from '../../app/app_scope.ts';
import { Endings } from '../../common/async/endings.ts';
import { ChangeNotifier } from '../../common/change_notifier.ts';
import { logFailure } from '../../common/debug_log.ts';
import type { ShelfBook } from '../../data/library/shelf_book.ts';
import { ownBookmarkStore } from '../../data/notes/resolve_bookmark_store.ts';
import { ReadingTimeTracker } from '../../data/reading/reading_time_tracker.ts';
import { LocationsCache } from '../../engine/reader/caches/locations_cache.ts';
import { WholeBookPagesCache } from '../../engine/reader/caches/whole_book_pages_cache.ts';
import { afterFrame } from '../../engine/reader/context/after_frame.ts';
import type { EngineEvent } from '../../engine/reader/context/engine_events.ts';
import { ReaderEngine } from '../../engine/reader/reader_engine.ts';
import { PlatformTextSegmenter } from '../../engine/text/platform_text_segmenter.ts';
import { RuleTextSegmenter } from '../../engine/text/rule_text_segmenter.ts';
import { appLifecycle } from '../../platform/app_lifecycle.ts';
import { afterNextFrame } from '../../platform/frame_clock.ts';
import { VunaToast } from '../../ui/layers/vuna_toast.tsx';
import type { ViewContext } from '../../ui/view_context.ts';
import { AutoPageControl } from './auto_page_control.ts';
import { ReaderBars } from './bars/reader_bars.ts';
import { BookDictionary } from './book_dictionary.ts';
import { BookOpening } from './book_opening.ts';
import { CardHost } from './cards/card_host.ts';
import { ReadAloud } from './cards/read_aloud.ts';
import { BookSearchController } from './contents/book_search_controller.ts';
import { ContentsPages } from './contents_pages.ts';
import { borrowDevice, type DeviceControls } from './device/reader_device.ts';
import { EndOfBook } from './end_of_book.ts';
import { feedEngine } from './engine_inputs.ts';
import { BookActions } from './more/book_actions.ts';
import { AnnotationMarks } from './notes/annotation_marks.ts';
import { BookBookmarks } from './notes/book_bookmarks.ts';
import { ContentsBookmarks } from './notes/contents_bookmarks.ts';
import { showNewNoteSheet } from './notes/note_forms.tsx';
import { OpenReading } from './open_reading.ts';
import { skippedChapterText } from './opening_notices.tsx';
import { PlaceKeeper } from './place_keeper.ts';
import { ReaderRating } from './reader_rating.ts';
import { ReadingOwner } from './reading_owner.ts';
import { ReadingRecorder } from './reading_recorder.ts';
import { ReadingSituation } from './reading_situation.ts';
import { SelectionActions } from './selection/selection_actions.ts';

/**
 * Read once, in the constructor: another book or another starting place needs a new
 * `ReaderPageState`.
 */
export interface ReaderPageProps {
  /** None: the sample book. */
  readonly book: ShelfBook | undefined;
  /** Opens there instead of at the saved place. */
  readonly initialCfi?: string | undefined;
}

/** What only a browser has. */
export interface ReaderPlatform {
  readonly device: DeviceControls;
  readonly loadTextLibrary: () => Promise<void>;
}

/**
 * The front of the reading screen: makes its duties, hands them their events and ends them. It decides nothing that a
 * duty could, and tells only of its owner's end; components listen to the duty whose values they show.
 *
 * A duty joins with a field, one line in the constructor, and a line in `_onEngineEvent` or `_onMove` for what it needs
 * to hear. It gets `reading`, `situation` and the neighbours it uses, never the front.
 */
export class ReaderPageState extends ChangeNotifier {
  /**
   * One instance shared by the duties, not a copy for each. `_followLifecycle` and `_followRoute`
   * below write its `inForeground` and `onTop`.
   */
  readonly situation = new ReadingSituation();
  readonly scope: AppScope;
  /**
   * Kept out of `_duties`, so that `dispose` can end it separately and later.
   */
  readonly engine: ReaderEngine;
  readonly owner: ReadingOwner;
  readonly reading: OpenReading;
  readonly opening: BookOpening;
  readonly place: PlaceKeeper;
  readonly contents: ContentsPages;
  readonly search: BookSearchController;
  readonly bars: ReaderBars;
  readonly recorder: ReadingRecorder;
  readonly dictionary: BookDictionary;
  readonly speech: ReadAloud;
  readonly cards: CardHost;
  readonly marks: AnnotationMarks;
  readonly selectionActions: SelectionActions;
  readonly bookmarks: BookBookmarks;
  readonly contentsBookmarks: ContentsBookmarks;
  readonly bookActions: BookActions;
  readonly end: EndOfBook;
  readonly rating: ReaderRating;
  readonly autoPage: AutoPageControl;
  /** They end in reverse, as soon as the screen begins to leave; its engine paints until it is gone. */
  private readonly _duties = new Endings();

  /** Made while React draws: whatever others could notice waits for `start`. */
  constructor(
    private readonly _context: ViewContext,
    { book, initialCfi }: ReaderPageProps,
    private readonly _platform: ReaderPlatform,
  ) {
    super();
    const { situation, _duties: duties } = this;
    const scope = (this.scope = AppScope.of(_context));
    const engine = (this.engine = new ReaderEngine(new PlatformTextSegmenter(new RuleTextSegmenter()), {
      locationsCache: new LocationsCache(scope.records),
      pagesCache: new WholeBookPagesCache(scope.records),
    }));
    const toast = new VunaToast();
    // Registered first and therefore ended last, so a toast shown by another duty while it ends is
    // dismissed too.
    duties.add(() => toast.dismiss());
    this.owner = duties.own(new ReadingOwner(scope.session));
    const reading = (this.reading = new OpenReading(engine, book, scope.library, this.owner, _context, (text) =>
      toast.show(_context, text, { key: 'auto-page-toast' }),
    ));

    // The spread copies own enumerable properties only: a service that `AppScope` offered through
    // a prototype getter would not arrive here. Later spreads win where names collide.
    this.opening = new BookOpening(reading, situation, { ...scope, ..._platform, initialCfi });
    this.contents = new ContentsPages(engine);
    this.search = duties.own(new BookSearchController(engine));
    const bars = (this.bars = new ReaderBars(situation));
    // Made before the cards and the contents bookmarks, which are both handed `place.moves`.
    const place = (this.place = duties.own(new PlaceKeeper(reading, situation, { ...scope, initialCfi })));
    const time = new ReadingTimeTracker(scope.session, scope.preferences);
    const recorder = (this.recorder = duties.own(
      new ReadingRecorder(reading, situation, scope.makeLearningStore(), time),
    ));
    const dictionary = (this.dictionary = duties.own(new BookDictionary(reading, scope)));
    const speech = (this.speech = duties.own(
      new ReadAloud(reading, situation, scope.makeSpeech(), scope.readerSettings),
    ));
    // Owned before the cards that use it: in the reverse ending the cards go first, and the
    // repository is still there for them while they do.
    const translateRepository = duties.own(scope.makeTranslateRepository());
    const neighbours = { bars, dictionary, speech, recorder, moves: place.moves };
    this.cards = duties.own(new CardHost({ ...neighbours, reading, situation, translateRepository, services: scope }));
    const marks = (this.marks = new AnnotationMarks(reading, scope));
    this.selectionActions = new SelectionActions({
      ...neighbours,
      reading,
      marks,
      cards: this.cards,
      services: scope,
      // Closes over the view context, so the selection actions can open a sheet without being
      // given the context or this class.
      showNoteSheet: (editor, language) => showNewNoteSheet(_context, editor, language),
    });
    // The inner call runs first, as an argument. Whatever it registers with `duties` therefore
    // ends after the bookmarks that use the store.
    this.bookmarks = duties.own(new BookBookmarks(reading, ownBookmarkStore(duties, reading.bookKey, scope)));
    this.contentsBookmarks = duties.own(new ContentsBookmarks(engine, this.bookmarks, bars, place.moves));
    this.bookActions = new BookActions(reading, scope.library);
    this.end = new EndOfBook(reading, situation, { ...scope, recorder, place, bars });
    this.rating = new ReaderRating(_context, reading, place, scope.promptStore);
    // The callback reaches `cards`, `end` and `bars`, all assigned by this point. Keep it below
    // them.
    this.autoPage = duties.own(new AutoPageControl(engine, situation, scope.readerSettings, () => this._uncoverText()));
  }

  /**
   * Meant to run once for each instance: another call would add a second set of listeners and open
   * the book again. The listeners are in place before `open` is called, so the first engine events
   * it causes are heard.
   */
  start(): void {
    const { scope, engine, situation, bars, _duties: duties } = this;
    // Added after the owner was made a duty, so online use is released before the owner itself is
    // ended.
    duties.add(() => this.owner.releaseOnlineUse());
    duties.listen(this.owner, this._followOwner);
    duties.listen(appLifecycle, this._followLifecycle);
    duties.listen(this._context.navigator, this._followRoute);
    duties.add(this._context.route.addBackHandler((cause) => (cause === 'back' ? this._onBack() : this._onEscape())));
    duties.add(engine.events.listen((event) => this._onEngineEvent(event)));
    duties.add(engine.relocates.listen((location) => this.place.onRelocate(location)));
    duties.add(this.place.moves.listen(() => this._onMove()));
    duties.add(this.cards.excerptSaved.listen((cfi) => this.marks.onExcerptSaved(cfi)));
    duties.add(feedEngine(engine, { ...scope, bars, beforePageModeChange: () => this._leavePageMode() }));
    // What `borrowDevice` returns becomes a duty, so the loan lasts no longer than the rest of
    // them.
    duties.add(borrowDevice(this._platform.device, engine, situation, scope));
    // The pages below draw themselves anew for a visit; the first page doesn't wait for that.
    void this.opening
      .open()
      .then(afterFrame)
      .then(() => this._noteVisit());
    void scope.session.warmup();
    // A listener hears only of later changes, so the present lifecycle and route are taken over by
    // hand. Without this, `situation` would keep its initial values until something changed.
    this._followLifecycle();
    this._followRoute();
  }

  /** Leaves the book. */
  readonly exit = (): void => void this.rating.exit();

  /** A jump that was chosen in a panel. */
  readonly closePanelAndGo = (go: () => Promise<unknown>): void => {
    // Read before `closePanel`, which may change the answer.
    const { showsSidebar } = this.bars;
    this.bars.closePanel();
    this.end.leave();
    // The text takes the sidebar's room first: its new layout would put out the light on a hit.
    if (showsSidebar) afterNextFrame(() => void go());
    else void go();
  };

  /**
   * Goes through `_goToPassage`, so the jump counts as a look-up in `place`, and the back key can
   * return from it.
   */
  readonly goToAnnotation = (cfi: string): void => this._goToPassage(() => this.engine.goToCfi(cfi));

  readonly goToSearchHit = (cfi: string): void => this._goToPassage(() => this.engine.goToSearchHit(cfi));

  /**
   * The duties end first, as they may still call the engine. They may have been ended already by
   * `_followOwner` or `_followRoute`, so `Endings.dispose` has to bear a repeated call.
   */
  override dispose(): void {
    this._duties.dispose();
    this.engine.dispose();
    super.dispose();
  }

  /** The bars go too: they might cover the passage. */
  private _goToPassage(go: () => Promise<unknown>): void {
    this.closePanelAndGo(() => this.place.lookUp(go));
    // With a sidebar showing, this runs before the jump, which waits for a frame; without one, the
    // jump has already been started.
    this.bars.setShown(false);
  }

  private _onEngineEvent(event: EngineEvent): void {
    switch (event.kind) {
      case 'ready':
        // The opening hears of it before the refreshes begin. Marks and bookmarks load on their
        // own time, and the contents don't wait for them.
        this.opening.onReady(event.title);
        void this.marks.refresh();
        void this.bookmarks.refresh();
        return this.contents.refresh();
      case 'error':
        return this.opening.onError(event.message);
      case 'locationsReady':
        return this.contents.refresh();
      case 'tocPages':
        return this.contents.onTocPages(event.pages);
      case 'wordTouched':
        return this.cards.onWordTouched(event.hit);
      case 'hit':
        return this.cards.onTap(event.hit);
      case 'searchResult':
        // `searchId` is passed along with each search event, so the controller can tell a running
        // search from an earlier one.
        return this.search.handleEngineResult(event.searchId, event.results);
      case 'searchProgress':
        return this.search.handleEngineProgress(event.searchId, event.searched, event.total);
      case 'searchDone':
        return this.search.handleEngineDone(event.searchId, event.truncated);
      case 'uiToggle':
        return this.bars.setShown(!this.bars.shown);
      case 'autoPageStopped':
        return this.autoPage.onStopped();
      case 'sectionSkipped':
        return this.reading.toast(skippedChapterText);
    }
  }

  private _onMove(): void {
    // Called for `place.moves`, not for each raw relocation: those reach `place` first.
    this.recorder.restartExposure();
    this.dictionary.followText();
  }

  /** Asked last: a card, a selection or a panel's own page has a handler of its own for as long as it shows. */
  private _onBack(): boolean {
    // Each press takes one step, and the order of the branches is the order of the steps. Looking
    // elsewhere with the bars hidden, the first press returns from the look, the second shows the
    // bars and the third exits. A translation panel closes by itself, whereas for other panels the
    // bars are hidden.
    const { bars, end, place } = this;
    if (bars.panel === 'translation') bars.closePanel();
    else if (bars.panel) bars.setShown(false);
    else if (end.isShown) end.turnBack();
    else if (place.isLookingElsewhere) place.returnFromLook();
    else if (bars.shown || this.opening.phase === 'failed') this.exit();
    else bars.setShown(true);
    // True even when leaving, because `exit` closes the route itself and may ask for a rating
    // first.
    return true;
  }

  private _onEscape(): boolean {
    // Kept before hiding, since afterwards it would read false. The result tells whether there
    // were bars to hide.
    const { shown } = this.bars;
    this.bars.setShown(false);
    return shown;
  }

  private _uncoverText(): void {
    this.cards.close();
    this.end.leave();
    this.bars.setShown(false);
  }

  private _leavePageMode(): void {
    // The end page goes before the page mode changes, and automatic paging is stopped along with
    // it.
    this.end.leave();
    this.autoPage.stop();
  }

  private _noteVisit(): void {
    const { library, browseHistory } = this.scope;
    const { book, bookKey } = this.reading;
    // The sample book has no visit to note, and the owner may have changed while the book was
    // opening.
    if (!book || !this.reading.isCurrent()) return;
    // Both writes start together, so a failure of one doesn't hold back the other. The library
    // knows the book by `book.id`, the history by `bookKey`, which replaces the copied `id`.
    Promise.all([
      library.markOpened(book.id, this.place.openingPlace),
      browseHistory.record({ ...book, id: bookKey }),
    ]).catch(logFailure('A visit was not noted'));
  }

  /**
   * Any change short of the end only syncs the reading time. At the end the duties are disposed of
   * before listeners are told, so components find them already ended.
   */
  private readonly _followOwner = (): void => {
    if (!this.owner.hasEnded) return this.recorder.syncTime();
    this._duties.dispose();
    this.notifyListeners();
  };

  /**
   * Only 'resumed' counts as foreground; any other value also gives up online use.
   */
  private readonly _followLifecycle = (): void => {
    this.situation.inForeground.value = appLifecycle.value === 'resumed';
    if (!this.situation.inForeground.value) this.owner.releaseOnlineUse();
  };

  /**
   * A closing route ends the duties at once and leaves `onTop` as it was. Otherwise `onTop`
   * follows whether another route covers this one.
   */
  private readonly _followRoute = (): void => {
    const { closing, isTop } = this._context.route;
    if (closing) this._duties.dispose();
    else this.situation.onTop.value = isTop;
  };
}
