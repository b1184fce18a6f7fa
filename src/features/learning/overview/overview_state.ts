import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { LatestLoad } from '../../../common/latest_load.ts';
import type { SessionManager } from '../../../data/session/session_manager.ts';
import { type LearningData, type LearningSources, loadLearningData } from './learning_data.ts';
import type { OverviewFilters } from './learning_overview.ts';

/** The reading overview: the present reader's records, and the filters over them. */
export class OverviewState extends ChangeNotifier {
  private readonly _load = new LatestLoad<LearningData>(() => this.notifyListeners());
  private _filters: OverviewFilters = {};
  private _ownerId: string | undefined;

  constructor(
    private readonly _session: SessionManager,
    private readonly _sources: LearningSources,
  ) {
    super();
    this._ownerId = _session.localScope.userId;
    _session.addListener(this._sessionChanged);
  }

  get data(): LearningData | undefined {
    return this._load.value;
  }

  get failed(): boolean {
    return this._load.error !== undefined;
  }

  get filters(): OverviewFilters {
    return this._filters;
  }

  filter(changes: OverviewFilters): void {
    this._filters = { ...this._filters, ...changes };
    this.notifyListeners();
  }

  readonly refresh = async (): Promise<void> => {
    if (!this.disposed) await this._load.load(() => loadLearningData(this._sources), this._ownerId);
  };

  override dispose(): void {
    this._session.removeListener(this._sessionChanged);
    this._load.dispose();
    super.dispose();
  }

  private readonly _sessionChanged = (): void => {
    const { userId } = this._session.localScope;
    if (userId === this._ownerId) return;
    this._ownerId = userId;
    this._filters = {};
    void this.refresh();
  };
}
