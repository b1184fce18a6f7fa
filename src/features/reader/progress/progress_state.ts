import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { clamp } from '../../../common/clamp.ts';
import type { BookScale } from './book_scale.ts';

export interface BookSeeker {
  readonly onSeekFraction: (fraction: number) => void;
  readonly onSeekPage: (page: number) => void;
}

/** The progress slider during one opening of its panel: where it stands, its drag, and the way back. */
export class ProgressState extends ChangeNotifier {
  /** The reader has just gone back to where the panel was opened. */
  returned = false;
  private readonly _opening: BookScale;
  private _position: number;
  /** With the number of pages that the slider had when the drag began. */
  private _drag: { readonly pages: number | undefined; value: number } | undefined;

  constructor(
    private _scale: BookScale,
    private readonly _seeker: BookSeeker,
  ) {
    super();
    this._opening = _scale;
    this._position = _scale.position;
  }

  get scale(): BookScale {
    return this._scale;
  }

  get value(): number {
    return this.isDragging ? this._drag!.value : this._position;
  }

  get isDragging(): boolean {
    return this._drag !== undefined && !this._isStale;
  }

  /** The pages under the drag were counted anew, as they are when the device is turned: it leads nowhere any more. */
  private get _isStale(): boolean {
    return this._drag?.pages !== undefined && this._drag.pages !== this._scale.pages;
  }

  /** Where the panel was opened, while the slider stands elsewhere and the pages are still the same. */
  get marker(): number | undefined {
    const { book, position } = this._opening;
    if (this.returned || this._drag || this._scale.book.totalPages !== book.totalPages) return undefined;
    const hasMoved = this._scale.hasEndPage
      ? this._scale.pageAt(this._position) !== book.currentPage
      : Math.abs(this._position - position) > 0.005;
    return hasMoved ? position : undefined;
  }

  /** The slider stays where it was let go until the book has really moved. */
  follow(scale: BookScale): void {
    const [before, now] = [this._scale.book, scale.book];
    const keys = ['fraction', 'currentPage', 'totalPages'] as const;
    if (keys.some((key) => before[key] !== now[key])) this._position = scale.position;
    this._scale = scale;
    this.notifyListeners();
  }

  start(value: number): void {
    this._drag = { pages: this._scale.pages, value };
    this.notifyListeners();
  }

  move(value: number): void {
    if (!this._drag) return;
    this._drag.value = value;
    this.notifyListeners();
  }

  cancel(): void {
    this._drag = undefined;
    this.notifyListeners();
  }

  /** Ends a drag or a tap. */
  finish(value: number): void {
    const isStale = this._isStale;
    this._position = isStale ? this._scale.position : value;
    this.returned = false;
    this.cancel();
    if (isStale) return;
    const page = this._scale.pageAt(value);
    if (page === undefined) this._seeker.onSeekFraction(value);
    else this._seeker.onSeekPage(page);
  }

  goBack(): void {
    const { book, position } = this._opening;
    this._position = position;
    this.returned = true;
    this.cancel();
    if (this._scale.hasEndPage && book.currentPage !== undefined) this._seeker.onSeekPage(book.currentPage);
    else this._seeker.onSeekFraction(clamp(book.fraction, 0, 1));
  }
}
