import { Emitter } from '../../common/async/emitter.ts';
import { ChangeNotifier } from '../../common/change_notifier.ts';
import { clamp } from '../../common/clamp.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import type { HttpBookRepository } from '../../data/library/book_repository.ts';
import type { LibraryController } from '../../data/library/library_controller.ts';
import type { ReadingPosition } from '../../data/library/reading_positions.ts';
import { ProgressSyncer } from '../../data/library/progress_syncer.ts';
import type { SessionManager } from '../../data/session/session_manager.ts';
import { isSamePlace, type Location } from '../../engine/reader/context/location.ts';
import type { OpenReading } from './open_reading.ts';
import type { ReadingSituation } from './reading_situation.ts';

/** Text that scrolls by itself never comes to rest; so often its place is stored all the same, in ms. */
const storingPeriod = 30_000;

const partingSaves = new WeakMap<object, Promise<void>>();

/** Ends when the library has the place at which the last screen was closed, perhaps a moment ago for this one. */
export async function partingPlaceStored(library: object): Promise<void> {
  await partingSaves.get(library);
}

export interface PlaceStores {
  readonly library: LibraryController;
  readonly bookRepository: HttpBookRepository;
  readonly session: SessionManager;
  /** Where the book was asked to open, in place of where its reader left it. */
  readonly initialCfi: string | undefined;
}

export interface PlaceMove {
  /** False when the same place was only laid out anew. */
  readonly isElsewhere: boolean;
}

/** The reader looks something up elsewhere in the book. */
interface Look {
  /** Still the reader's own place. */
  readonly from: string;
  /** The first and the last place on view after the jump there; none while it is under way. */
  shown: readonly string[] | undefined;
}

/** Knows where the reader is and sees that the library knows it too. Notifies with every new number. */
export class PlaceKeeper extends ChangeNotifier {
  /** Something else is on the screen than before. Not told when a place only comes again with more numbers. */
  readonly moves = new Emitter<PlaceMove>();
  private _last: Location | undefined;
  /** Where the book opened, until the reader moves from there. */
  private _openingCfi: string | undefined;
  /** Until the reader moves on from what they looked up. */
  private _look: Look | undefined;
  private _fraction = 0;
  private _tocIndex: number | undefined;
  private _chapterTitle: string | undefined;
  private _lastSave: Promise<void> | undefined;
  private _isUnsaved = false;
  private _syncer: { readonly epoch: number; readonly sender: ProgressSyncer } | undefined;
  private readonly _timer = setInterval(() => this._storePresent(), storingPeriod);

  constructor(
    private readonly _reading: OpenReading,
    { inForeground }: ReadingSituation,
    private readonly _stores: PlaceStores,
  ) {
    super();
    inForeground.addListener(() => inForeground.value || this._storePresent());
  }

  /** Empty until the first page shows. */
  get cfi(): string {
    return this._last?.cfi ?? '';
  }

  /** Where the reader was before and still is; none when they have moved, or asked for another place. */
  get openingPlace(): ReadingPosition | undefined {
    return this._openingCfi && !this._stores.initialCfi
      ? { cfi: this._openingCfi, fraction: this._fraction }
      : undefined;
  }

  get fraction(): number {
    return this._fraction;
  }

  get tocIndex(): number | undefined {
    return this._tocIndex;
  }

  get chapterTitle(): string | undefined {
    return this._chapterTitle;
  }

  onRelocate(location: Location): void {
    const before = this._last;
    this._last = location;
    if (!before) this._openingCfi = location.cfi;
    this._fraction = clamp(location.fraction, 0, 1);
    this._tocIndex = location.tocId ?? this._tocIndex;
    this._chapterTitle = location.chapterTitle ?? this._chapterTitle;
    this.notifyListeners();
    const hasMoved = !isSamePlace(before, location);
    if (hasMoved) this.moves.emit({ isElsewhere: location.cfi !== before?.cfi });
    if (hasMoved || location.fraction !== before?.fraction) this._store(location);
  }

  /** Jumps; the fraction holds at once, so that a slider doesn't spring back while the page is laid out. */
  async goToFraction(fraction: number): Promise<void> {
    this._fraction = fraction;
    this.notifyListeners();
    await this._reading.engine.goToFraction(fraction);
  }

  /** Jumps to something that was looked up. The way back leads to where the reader was before the first of several. */
  async lookUp(go: () => Promise<unknown>): Promise<void> {
    const { engine } = this._reading;
    const look: Look = { from: this._look?.from ?? this.cfi, shown: undefined };
    this._look = look;
    try {
      await go();
    } finally {
      const paragraphs = engine.visibleTextRanges.filter(({ start }) => start === 0).map(({ block }) => block);
      look.shown = [engine.lastLocation?.cfi ?? '', ...paragraphs.slice(-1)];
    }
  }

  /** The reader's own place isn't on view. */
  get isLookingElsewhere(): boolean {
    const from = this._look?.from;
    return !!from && !this._reading.engine.isCfiVisible(from);
  }

  returnFromLook(): void {
    const look = this._look;
    this._look = undefined;
    if (look) void this._reading.engine.goToCfi(look.from, { keep: true });
  }

  override dispose(): void {
    clearInterval(this._timer);
    this._storePresent();
    void this._syncer?.sender.dispose();
    const { library } = this._stores;
    const { generation } = library;
    if (this._lastSave) partingSaves.set(library, this._lastSave);
    if (library.hasBookRepository && this._reading.isCurrent()) {
      void this._lastSave?.then(() => library.generation === generation && library.flushReadingProgress());
    }
    super.dispose();
  }

  private _storePresent(): void {
    const { engine } = this._reading;
    const present = engine.isFlowing ? engine.presentLocation : this._last;
    if (this._last && present && (this._isUnsaved || present.cfi !== this.cfi)) this._store(present);
  }

  private _store({ cfi, fraction }: Location): void {
    const { book } = this._reading;
    if (this._look && !this._isOver(this._look, cfi)) return;
    this._look = undefined;
    // Opening a book moves nobody: the reader may be further on, on another device.
    if (cfi === this._openingCfi) return;
    this._openingCfi = undefined;
    if (!book || cfi === '' || !this._reading.isCurrent()) return;
    this._isUnsaved = false;
    this._lastSave = this._stores.library.updateProgress(book.id, cfi, fraction).catch((error: unknown) => {
      this._isUnsaved = true;
      debugLog(`A position was not kept: ${describeError(error)}`);
    });
    this._sender()?.onRelocate(cfi, fraction);
  }

  /** While the text scrolls, a look lasts until all that it showed is gone. */
  private _isOver({ shown }: Look, cfi: string): boolean {
    return !!shown && !shown.some((place) => place === cfi || this._reading.engine.isCfiVisible(place));
  }

  /** Only where the library doesn't send positions itself. Each session has its own: it ends with it. */
  private _sender(): ProgressSyncer | undefined {
    const { library, bookRepository, session } = this._stores;
    const bookId = this._reading.imported ? undefined : this._reading.book?.bookId;
    if (library.localOnly || library.hasBookRepository || bookId === undefined || !session.tokens) return undefined;
    if (this._syncer?.epoch !== session.epoch) {
      this._syncer = { epoch: session.epoch, sender: new ProgressSyncer(bookId, bookRepository, session) };
    }
    return this._syncer.sender;
  }
}
