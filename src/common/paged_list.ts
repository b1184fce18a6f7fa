import { ChangeNotifier } from './change_notifier.ts';
import { LatestLoad, type LoadOutcome } from './latest_load.ts';

/** `Cursor` says where a page begins: its number, or what the service handed out. */
export interface ListPage<T, Cursor> {
  readonly items: readonly T[];
  /** Absent on the last page. */
  readonly next: Cursor | undefined;
}

/** Gets no cursor for the first page, and the items that the page will follow. */
export type PageSource<T, Cursor> = (cursor: Cursor | undefined, before: readonly T[]) => Promise<ListPage<T, Cursor>>;

interface Listed<T, Cursor> extends ListPage<T, Cursor> {
  /** Stays with its items: after a failed refresh their cursor fits no other. */
  readonly source: PageSource<T, Cursor>;
}

const none: readonly never[] = [];

/** A list that comes page by page. Each item shows once, and a page that brings nothing new ends it. */
export class PagedList<T, Cursor = number> extends ChangeNotifier {
  private readonly _listed = new LatestLoad<Listed<T, Cursor>>(() => this.notifyListeners());
  private _asked: 'first' | 'next' = 'first';

  /** A screen's state hands in its own `notifyListeners`. */
  constructor(
    private readonly _idOf: (item: T) => string | number,
    onChange?: () => void,
  ) {
    super();
    if (onChange) this.addListener(onChange);
  }

  get items(): readonly T[] {
    return this._listed.value?.items ?? none;
  }

  /** A first page has come, even an empty one. */
  get loaded(): boolean {
    return this._listed.value !== undefined;
  }

  get hasMore(): boolean {
    return this._listed.value?.next !== undefined;
  }

  get loadingFirst(): boolean {
    return this._listed.loading && this._asked === 'first';
  }

  get loadingNext(): boolean {
    return this._listed.loading && this._asked === 'next';
  }

  /** Why the last load failed, also while items show. */
  get failure(): unknown {
    return this._listed.failure;
  }

  /** It was a further page that failed. */
  get nextFailed(): boolean {
    return this.failure !== undefined && this._asked === 'next';
  }

  /** Why nothing is listed. */
  get error(): unknown {
    return this.items.length === 0 ? this.failure : undefined;
  }

  /** Begins anew and drops what is under way. The items stay meanwhile, unless they belong to another `query`. */
  loadFirst(source: PageSource<T, Cursor>, query?: unknown): Promise<LoadOutcome> {
    this._asked = 'first';
    return this._listed.load(() => this._extend({ items: none, next: undefined, source }), query);
  }

  /** Does nothing at the end or beside another load. */
  async loadNext(): Promise<LoadOutcome> {
    const listed = this._listed.value;
    if (listed?.next === undefined || this._listed.loading) return 'overtaken';
    this._asked = 'next';
    return this._listed.load(() => this._extend(listed));
  }

  clear(): void {
    this._listed.set(undefined);
  }

  override dispose(): void {
    this._listed.dispose();
    super.dispose();
  }

  private async _extend({ items, next, source }: Listed<T, Cursor>): Promise<Listed<T, Cursor>> {
    const page = await source(next, items);
    const known = new Set(items.map(this._idOf));
    const fresh = page.items.filter((item) => !known.has(this._idOf(item)) && known.add(this._idOf(item)));
    return { items: [...items, ...fresh], next: fresh.length > 0 ? page.next : undefined, source };
  }
}

/** Pages that count from 1, of a list that tells its total. */
export function numberedPages<T>(
  fetch: (page: number, before: readonly T[]) => Promise<{ readonly items: readonly T[]; readonly total: number }>,
): PageSource<T, number> {
  return async (page = 1, before) => {
    const { items, total } = await fetch(page, before);
    return { items, next: before.length + items.length < total ? page + 1 : undefined };
  };
}
