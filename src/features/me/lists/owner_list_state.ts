/*
 * Holds what a searchable list needs: the loaded value, the query and the owner the value belongs
 * to. Changes to any of the first two reach listeners through notifyListeners. A subclass or page
 * supplies the fetch, and a session with another owner empties the value before fetching again.
 */
import type { AppScope } from '../../../app/app_scope.ts';
import type { LanguageContext } from '../../../common/app_language.ts';
import { Endings } from '../../../common/async/endings.ts';
import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { LatestLoad } from '../../../common/latest_load.ts';
import type { SessionScope } from '../../../data/session/session_scope.ts';
import { type ListedBook, shownTitle } from './listed_book.ts';

/** A list of the reader's books that can be searched by title, and begins anew when the device gets another reader. */
export class OwnerListState<T> extends ChangeNotifier {
  /**
   * Must stay above data, whose initializer already uses it.
   */
  protected readonly _endings = new Endings();
  readonly data = this._endings.own(new LatestLoad<T>(() => this.notifyListeners()));
  protected _owner: SessionScope;
  protected _searching = false;
  private _query = '';

  constructor(
    protected readonly _scope: AppScope,
    private readonly _fetch: (scope: AppScope) => Promise<T>,
  ) {
    super();
    const { session } = _scope;
    this._owner = session.localScope;
    this._endings.listen(session, () => {
      // Session changes that keep the same owner need no new load.
      if (this._owner.isCurrent(session)) return;
      this._owner = session.localScope;
      this._leaveOwner();
      void this.reload();
    });
    // Runs before a subclass has set its own fields; the fetch itself waits behind a then, so it
    // starts later.
    void this.reload();
  }

  get searching(): boolean {
    return this._searching;
  }

  get query(): string {
    return this._query;
  }

  readonly search = (query: string): void => {
    this._query = query;
    this.notifyListeners();
  };

  readonly toggleSearch = (): void => {
    this._searching = !this._searching;
    this.search(this._searching ? this._query : '');
  };

  matching<B extends ListedBook>(context: LanguageContext, books: readonly B[]): readonly B[] {
    const query = this._query.trim().toLowerCase();
    // An empty query is contained in every title and so keeps all books.
    return books.filter((book) => shownTitle(context, book).toLowerCase().includes(query));
  }

  readonly reload = async (): Promise<void> => {
    await this.data.load(() => this._scope.library.whenRestored().then(() => this._fetch(this._scope)));
  };

  override dispose(): void {
    this._endings.dispose();
    super.dispose();
  }

  protected _leaveOwner(): void {
    this.data.set(undefined);
  }
}
