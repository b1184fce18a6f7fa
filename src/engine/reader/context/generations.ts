/**
 * Tells work that waits whether it was overtaken. Nothing is cancelled: a step takes a check before it first waits
 * and drops its result when the check fails afterwards.
 */
export class Generations {
  private _isOpen = false;
  private _books = 0;
  private _openGeneration = 0;
  private _navigationGeneration = 0;
  private _jumps = 0;
  private _windowGeneration = 0;

  /** Rises whenever somebody goes elsewhere, and when the pages of a turn are gone. */
  get navigationGeneration(): number {
    return this._navigationGeneration;
  }

  bookOpened(): void {
    this._isOpen = true;
    this._books++;
  }

  bookClosed(): void {
    this._isOpen = false;
    this._openGeneration++;
    this._navigationGeneration++;
  }

  layoutStarted(): void {
    this._openGeneration++;
    this._navigationGeneration++;
  }

  jumpStarted(): void {
    this._jumps++;
    this._navigationGeneration++;
  }

  /** The pages that a turn shows are gone. */
  turnsEnded(): void {
    this._navigationGeneration++;
  }

  /** Rises with every preparation of the pages around the current one. */
  windowStarted(): void {
    this._windowGeneration++;
  }

  /** True until a book is opened or closed. For an opening, which has no book at first. */
  sameOpening(): () => boolean {
    const open = this._openGeneration;
    return () => this._openGeneration === open;
  }

  /** True while the same book is open, in whatever layout. */
  sameBook(): () => boolean {
    const book = this._books;
    return () => this._isOpen && this._books === book;
  }

  /** True while the same book is open in the same layout. */
  sameLayout(): () => boolean {
    const open = this._openGeneration;
    return () => this._isOpen && this._openGeneration === open;
  }

  /** True while the same book is open and no newer jump began, in whatever layout. */
  sameJump(): () => boolean {
    const sameBook = this.sameBook();
    const jump = this._jumps;
    return () => sameBook() && this._jumps === jump;
  }

  /** True while the same book is open in the same layout, and nobody went elsewhere. */
  samePlace(): () => boolean {
    const sameLayout = this.sameLayout();
    const navigation = this._navigationGeneration;
    return () => sameLayout() && this._navigationGeneration === navigation;
  }

  /** True while, besides, no newer preparation began. */
  sameWindow(): () => boolean {
    const samePlace = this.samePlace();
    const window = this._windowGeneration;
    return () => samePlace() && this._windowGeneration === window;
  }
}
