import { ChangeNotifier } from '../../../common/change_notifier.ts';
import type { ReaderEngine } from '../../../engine/reader/reader_engine.ts';
import type { TextStop } from '../../../engine/reader/text/text_stops.ts';
import { sameView, type TextSelection } from './text_selection.ts';

export interface CursorMove {
  readonly by: 'word' | 'line';
  readonly step: 1 | -1;
}

/** The keyboard's finger: stands on a word or link of the text on view. It does no work while it is away. */
export class WordCursor extends ChangeNotifier {
  private _stops: readonly TextStop[] = [];
  private _index = 0;
  /** Where the selection that it makes began. */
  private _anchor: number | undefined;
  private _isShown = false;
  private _stopsHold = () => false;
  private _entersAtEnd = false;

  constructor(
    private readonly _engine: ReaderEngine,
    private readonly _text: TextSelection,
  ) {
    super();
    _text.addListener(this._followSelection);
  }

  get isShown(): boolean {
    return this._isShown;
  }

  /** None on a page without words. */
  get stop(): TextStop | undefined {
    return this._isShown ? this._stops[this._index] : undefined;
  }

  get isSelecting(): boolean {
    return this._anchor !== undefined;
  }

  /** Where it stood last, if that still shows. */
  show(): void {
    this._isShown = true;
    this._engine.pageVersion.addListener(this._followView);
    this._followView();
    this.notifyListeners();
  }

  hide(): void {
    this._isShown = false;
    this._engine.pageVersion.removeListener(this._followView);
    this.notifyListeners();
  }

  /** False at the end of what shows. */
  move(move: CursorMove): boolean {
    this._engine.stopAutoPage();
    if (this._text.selection) this._text.clear();
    const index = indexAfter(this._stops, this._index, move);
    if (index === undefined) return false;
    this._index = index;
    this.notifyListeners();
    return true;
  }

  /** Reads on beyond what shows. */
  async turn(step: 1 | -1): Promise<void> {
    this._entersAtEnd = step < 0;
    if (!(await (step > 0 ? this._engine.next('key') : this._engine.prev('key')))) this._entersAtEnd = false;
  }

  /** The first step by a word takes only the word that it stands on. */
  select(move: CursorMove): void {
    if (!this.stop) return;
    const stays = !this.isSelecting && move.by === 'word';
    const anchor = this._anchor ?? this._index;
    if (!stays) this._index = indexAfter(this._stops, this._index, move) ?? this._index;
    const first = this._stops[Math.min(anchor, this._index)]!;
    const last = this._stops[Math.max(anchor, this._index)]!;
    this._text.select(
      { block: first.block, offset: first.start, letter: first.start },
      { block: last.block, offset: last.end, letter: last.end - 1 },
    );
    if (this._text.selection) this._anchor = anchor;
    this.notifyListeners();
  }

  override dispose(): void {
    super.dispose();
    this.hide();
    this._text.removeListener(this._followSelection);
  }

  private readonly _followSelection = (): void => {
    if (this._text.selection || !this.isSelecting) return;
    this._anchor = undefined;
    this.notifyListeners();
  };

  private readonly _followView = (): void => {
    if (!this._stopsHold()) void this._findStops();
  };

  private async _findStops(): Promise<void> {
    const { _engine: engine } = this;
    const holds = (this._stopsHold = sameView(engine));
    const fragments = engine.visibleFragments;
    this._stops = [];
    const stops = fragments.length > 0 ? await engine.createHitTester(fragments).stops() : [];
    if (holds !== this._stopsHold) return;
    this._stops = stops;
    this._index = this._entersAtEnd ? stops.length - 1 : 0;
    this._entersAtEnd = false;
    this.notifyListeners();
  }
}

/** The next line is the next in reading order, so that it leads on through columns and onto a spread's other page. */
function indexAfter(stops: readonly TextStop[], index: number, { by, step }: CursorMove): number | undefined {
  const from = stops[index];
  if (!from) return undefined;
  let next = index + step;
  while (by === 'line' && stops[next] && sharesLine(from, stops[next]!)) next += step;
  const first = stops[next];
  if (!first) return undefined;
  const distance = (i: number) => Math.abs(stops[i]!.point.x - from.point.x);
  for (let i = next; by === 'line' && stops[i] && sharesLine(first, stops[i]!); i += step) {
    if (distance(i) < distance(next)) next = i;
  }
  return next;
}

/** A raised mark has its middle within the line, but not the line's middle within itself. */
function sharesLine(a: TextStop, b: TextStop): boolean {
  const isLevel = ({ point }: TextStop, { box }: TextStop) => point.y > box.top && point.y < box.bottom;
  return isLevel(a, b) || isLevel(b, a);
}
