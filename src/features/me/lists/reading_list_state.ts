import type { AppScope } from '../../../app/app_scope.ts';
import type { LanguageContext } from '../../../common/app_language.ts';
import { logFailure } from '../../../common/debug_log.ts';
import { groupBy } from '../../../common/group_by.ts';
import { ItemSelection } from '../../../common/selection.ts';
import { isImportedBook } from '../../../data/records/book_key.ts';
import { OwnerListState } from './owner_list_state.ts';
import { effectiveTime, loadReadingRows, type ReadingRow } from './reading_rows.ts';

const logNotCleared = logFailure('A reading record was not cleared');

export type ReadingTab = 'all' | 'reading' | 'finished';

export interface ReadingView {
  readonly tab: ReadingTab;
  readonly year?: number | undefined;
  /** The rating badge that a book must have. */
  readonly badge?: string | undefined;
}

const yearOf = (row: ReadingRow) => effectiveTime(row).getFullYear();

/** The books that the reader reads or has finished. */
export class ReadingListState extends OwnerListState<readonly ReadingRow[]> {
  readonly selection = new ItemSelection();
  /** The service may list them for a while yet. */
  private readonly _deleted = new Set<string>();
  private _view: ReadingView;

  constructor(scope: AppScope, tab: ReadingTab) {
    super(scope, loadReadingRows);
    this._view = { tab };
    this._endings.listen(this.selection, () => this.notifyListeners());
  }

  get view(): ReadingView {
    return this._view;
  }

  get isFiltered(): boolean {
    return this._view.year !== undefined || this._view.badge !== undefined;
  }

  /** Those of the tab, the latest first. */
  get years(): readonly number[] {
    const years = [...new Set(this.rowsOf(this._view.tab).map(yearOf))].sort((a, b) => b - a);
    return years.length > 0 ? years : [new Date().getFullYear()];
  }

  rowsOf(tab: ReadingTab): readonly ReadingRow[] {
    const rows = (this.data.value ?? []).filter(({ id }) => !this._deleted.has(id));
    return tab === 'all' ? rows : rows.filter(({ finished }) => finished === (tab === 'finished'));
  }

  /** What search and filters leave of the tab, the latest year first. */
  groups(context: LanguageContext): readonly (readonly [year: number, rows: readonly ReadingRow[]])[] {
    const { tab, year, badge } = this._view;
    const rows = this.matching(context, this.rowsOf(tab)).filter(
      (row) => (year === undefined || yearOf(row) === year) && (badge === undefined || row.badge === badge),
    );
    return [...groupBy(rows, yearOf)].sort(([a], [b]) => b - a);
  }

  show(changes: Partial<ReadingView>): void {
    this._view = { ...this._view, ...changes };
    this.notifyListeners();
  }

  startSelecting(): void {
    this._searching = false;
    this.selection.select();
  }

  /** Clears the reading records; the books stay on the shelf. */
  async deleteSelected(): Promise<void> {
    const { library, session } = this._scope;
    const owner = this._owner;
    const { ids } = this.selection;
    for (const id of ids) this._deleted.add(id);
    this.selection.end();
    for (const id of ids) {
      await library.clearReadingRecord(id).catch(logNotCleared);
      if (!owner.isCurrent(session)) return;
      // Through the library, which goes on trying until the service has heard it.
      if (!isImportedBook(id)) library.markFinished(id, false).catch(logNotCleared);
    }
    if (!this.disposed) await this.reload();
  }

  protected override _leaveOwner(): void {
    this._deleted.clear();
    this.selection.end();
    super._leaveOwner();
  }
}
