import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import type { ResourceSnapshot } from '../../../data/resource_sites/resource_snapshot.ts';
import type { ResourceSource } from '../../../data/resource_sites/resource_source.ts';
import type {
  HttpResourceSourceRepository,
  ResourceList,
} from '../../../data/resource_sites/resource_source_repository.ts';

export type FindBooksNotice =
  NonNullable<ResourceList['notice']> | 'switchedOff' | 'unavailable' | 'stale' | 'siteNotStored' | 'regionalNotStored';

/** The book sites on offer and the choice among them: the stored list first, then the service's. */
export class FindBooksState extends ChangeNotifier {
  snapshot: ResourceSnapshot | undefined;
  selected: ResourceSource | undefined;
  showRegional = false;
  loading = true;
  notice: FindBooksNotice | undefined;
  private _preferredId: string | undefined;

  constructor(private readonly _sites: HttpResourceSourceRepository | undefined) {
    super();
  }

  get visible(): readonly ResourceSource[] {
    return this.snapshot?.visible(this.showRegional) ?? [];
  }

  async start(): Promise<void> {
    if (!this._sites) return this._loaded({ notice: 'switchedOff' });
    const { snapshot, notice, showRegional, lastSourceId } = await this._sites.loadCached();
    if (this.disposed) return;
    this._preferredId = lastSourceId;
    this.showRegional = showRegional;
    this.snapshot = snapshot;
    this.notice = notice;
    await this.refresh();
  }

  async refresh(): Promise<void> {
    if (!this._sites) return;
    this.loading = true;
    this._selectValid();
    try {
      this._loaded(await this._sites.refresh());
    } catch (error) {
      debugLog(`The book sites were not fetched: ${describeError(error)}`);
      this._loaded({ snapshot: this.snapshot, notice: this.snapshot ? 'stale' : 'unavailable' });
    }
  }

  async select({ id }: ResourceSource): Promise<void> {
    this._preferredId = id;
    this._selectValid();
    await this._sites?.saveLastSource(id).catch(() => this._tell('siteNotStored'));
  }

  async setShowRegional(show: boolean): Promise<void> {
    this.showRegional = show;
    this._selectValid();
    await this._sites?.saveShowRegional(show).catch(() => this._tell('regionalNotStored'));
  }

  private _loaded({ snapshot, notice }: Pick<Partial<FindBooksState>, 'snapshot' | 'notice'>): void {
    this.snapshot = snapshot;
    this.notice = notice;
    this.loading = false;
    this._selectValid();
  }

  private _selectValid(): void {
    const { visible } = this;
    const withId = (id: string | undefined) => visible.find((site) => site.id === id);
    this.selected = withId(this._preferredId) ?? withId(this.selected?.id) ?? visible[0];
    this.notifyListeners();
  }

  private _tell(notice: FindBooksNotice): void {
    this.notice = notice;
    this.notifyListeners();
  }
}
