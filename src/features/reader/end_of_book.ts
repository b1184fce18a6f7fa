import { ChangeNotifier } from '../../common/change_notifier.ts';
import { debugLog, describeError, logFailure } from '../../common/debug_log.ts';
import type { LibraryController } from '../../data/library/library_controller.ts';
import type { PromptStore } from '../../data/settings/prompt_store.ts';
import type { ReaderViewHandle } from '../../engine/reader/views/reader_view.tsx';
import type { ReaderBars } from './bars/reader_bars.ts';
import type { OpenReading } from './open_reading.ts';
import type { PlaceKeeper } from './place_keeper.ts';
import type { ReadingRecorder } from './reading_recorder.ts';
import type { ReadingSituation } from './reading_situation.ts';

export interface EndOfBookNeighbours {
  readonly library: Pick<LibraryController, 'markFinished'>;
  readonly promptStore: Pick<PromptStore, 'markFinishedPrompted'>;
  readonly recorder: Pick<ReadingRecorder, 'ensureRound' | 'recordFinish'>;
  readonly place: Pick<PlaceKeeper, 'goToFraction'>;
  readonly bars: Pick<ReaderBars, 'shown' | 'panel' | 'setShown'>;
}

/** The page after the last one, and what it means to get there. Writes `endPageShown` of the situation. */
export class EndOfBook extends ChangeNotifier {
  /** The reading view puts itself here. */
  readonly view: { current: ReaderViewHandle | null } = { current: null };
  private _reloadToken = 0;
  private _barsReturnTo: boolean | undefined;
  private _detailSheetOpen = false;

  constructor(
    private readonly _reading: OpenReading,
    private readonly _situation: ReadingSituation,
    private readonly _with: EndOfBookNeighbours,
  ) {
    super();
  }

  get isShown(): boolean {
    return this._situation.endPageShown.value;
  }

  /** Rises when the records behind the end page have changed. */
  get reloadToken(): number {
    return this._reloadToken;
  }

  /** The reader went past the last page. The view tells this before it tells that the end page shows. */
  readonly reach = async (): Promise<void> => {
    const { book, bookKey, engine } = this._reading;
    if (!this._reading.isCurrent() || this.isShown) return;
    // Notes may stand last in the file without being part of what is read through.
    if (!engine.book?.spine[engine.sectionIndex]?.linear) return;
    if (book) {
      const { library, promptStore } = this._with;
      Promise.all([promptStore.markFinishedPrompted(bookKey), library.markFinished(book.id, true)]).catch(
        logFailure('The book was not marked as finished'),
      );
    }
    await this._with.recorder.recordFinish();
    this._reload();
  };

  /** The page fills itself; it only has to look again when the book had no round yet. */
  readonly prepare = async (): Promise<void> => {
    if (this._reloadToken > 0) return;
    await this._with.recorder.ensureRound();
    this._reload();
  };

  readonly onShownChanged = (isShown: boolean): void => {
    const { bars } = this._with;
    if (isShown) this._barsReturnTo = bars.shown;
    this._situation.endPageShown.value = isShown;
    if (isShown) bars.setShown(true);
    // A new layout leaves the page too, and must not take away the panel that caused it.
    else if (this._barsReturnTo !== undefined && !bars.panel) bars.setShown(this._barsReturnTo);
    this.notifyListeners();
  };

  /** Shows the end page; the book doesn't count as finished by that. */
  async show(): Promise<void> {
    await this.view.current?.goToEndPage();
  }

  /** Before a jump. The bars stay as they are. */
  leave(): void {
    this._barsReturnTo = undefined;
    this.view.current?.resetEndPage();
  }

  turnBack(): void {
    void this.view.current?.returnFromEndPage();
  }

  /** The details have begun the new round. */
  readonly readAgain = (): void => {
    this.view.current?.resetEndPage();
    void this._with.place.goToFraction(0);
  };

  /** One sheet at a time, and not before the book has its round, unless the device refuses that. */
  async showDetails(showSheet: () => Promise<void>): Promise<void> {
    if (this._detailSheetOpen) return;
    this._detailSheetOpen = true;
    try {
      await this._with.recorder.ensureRound().catch((error: unknown) => debugLog(describeError(error)));
      if (this._reading.isCurrent()) await showSheet();
    } finally {
      this._detailSheetOpen = false;
    }
  }

  private _reload(): void {
    this._reloadToken++;
    this.notifyListeners();
  }
}
