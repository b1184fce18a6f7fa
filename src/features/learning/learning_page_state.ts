import type { AppScope } from '../../app/app_scope.ts';
import { ChangeNotifier } from '../../common/change_notifier.ts';
import type { ReadingLearningStore } from '../../data/reading/reading_learning_store.ts';
import { OverviewState } from './overview/overview_state.ts';
import { VocabPageState } from './vocab/vocab_page_state.ts';

/** The two tabs of the learning page, and the store that the page lends to the reading details. */
export class LearningPageState extends ChangeNotifier {
  readonly store: ReadingLearningStore;
  readonly overview: OverviewState;
  readonly vocab: VocabPageState;
  private _libraryRestored: boolean;

  constructor(private readonly _services: AppScope) {
    super();
    const { edition, session, library, bookRepository } = _services;
    this.store = _services.makeLearningStore();
    const catalog = edition === 'reader' ? undefined : bookRepository;
    this.overview = new OverviewState(session, { store: this.store, library, catalog });
    this.vocab = new VocabPageState(_services);
    this._libraryRestored = library.isRestored;
    library.addListener(this._libraryChanged);
  }

  async refresh(): Promise<void> {
    await Promise.all([this.overview.refresh(), this.vocab.refresh()]);
  }

  override dispose(): void {
    this._services.library.removeListener(this._libraryChanged);
    this.overview.dispose();
    this.vocab.dispose();
    this.store.dispose();
    super.dispose();
  }

  /** What was loaded before the library was there lacks its titles and covers. */
  private readonly _libraryChanged = (): void => {
    const wasRestored = this._libraryRestored;
    this._libraryRestored = this._services.library.isRestored;
    if (this._libraryRestored && !wasRestored) void this.refresh();
  };
}
