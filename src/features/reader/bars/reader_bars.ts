import { ChangeNotifier } from '../../../common/change_notifier.ts';
import type { ReadingSituation } from '../reading_situation.ts';
import { ReaderAdaptiveLayout } from './adaptive_layout.ts';

export type ReaderPanel = 'toc' | 'notes' | 'progress' | 'brightness' | 'font' | 'translation';

/** One opening of a panel; the next one starts afresh, also when it is the same panel. */
export interface PanelOpening {
  readonly panel: ReaderPanel;
  readonly id: number;
}

/** A list that takes the whole height, and the sidebar where there is one. */
export function isDirectory(panel: ReaderPanel | undefined): boolean {
  return panel === 'toc' || panel === 'notes';
}

/** Whether the bars show and which panel is open, and all that follows from it. Writes `barsShown` of the situation. */
export class ReaderBars extends ChangeNotifier {
  /** Outlives the bars' hiding, so that the panel slides out with them. */
  private _opening: PanelOpening | undefined;
  private _openings = 0;
  private _hasSubPage = false;
  private _layout = new ReaderAdaptiveLayout({ width: 0, height: 0 }, 0);

  constructor(private readonly _situation: Pick<ReadingSituation, 'barsShown' | 'endPageShown'>) {
    super();
  }

  get shown(): boolean {
    return this._situation.barsShown.value;
  }

  /** The open one. */
  get panel(): ReaderPanel | undefined {
    return this.shown ? this._opening?.panel : undefined;
  }

  /** What the bars carry, also while they leave. */
  get opening(): PanelOpening | undefined {
    return this._opening;
  }

  get layout(): ReaderAdaptiveLayout {
    return this._layout;
  }

  get showsSidebar(): boolean {
    return this._layout.supportsSidebar && isDirectory(this.panel);
  }

  get sidebarWidth(): number {
    return this.showsSidebar ? this._layout.sidebarWidth : 0;
  }

  /** A panel lies over the text: the top bar steps aside, and a tap beside the panel closes it. */
  get blocksPage(): boolean {
    return this.panel !== undefined && !this.showsSidebar;
  }

  get showsTopBar(): boolean {
    return this.shown && !this.blocksPage;
  }

  get showsKeyRow(): boolean {
    return isDirectory(this._opening?.panel) ? this._layout.bottomInset === 0 : !this._hasSubPage;
  }

  /** The first touch of the text only hides the bars; beside the sidebar it acts at once. */
  get guardsText(): boolean {
    return this.shown && !this.showsSidebar;
  }

  /** Hiding takes the open panel along. The end page keeps its bars: there only the panel goes. */
  setShown(shown: boolean): void {
    if (!shown && this._situation.endPageShown.value) return this.closePanel();
    if (shown === this.shown) return;
    if (shown || this.showsSidebar) this._carry(undefined);
    this._situation.barsShown.value = shown;
    this.notifyListeners();
  }

  /** With the bars, should they be hidden. */
  openPanel(panel: ReaderPanel): void {
    if (panel === this.panel) return;
    this._carry(panel);
    this._situation.barsShown.value = true;
    this.notifyListeners();
  }

  /** What a panel's key does; nothing while the bars are on their way out. */
  togglePanel(panel: ReaderPanel): void {
    if (panel === this.panel) this.closePanel();
    else if (this.shown) this.openPanel(panel);
  }

  /** The bars stay. */
  closePanel(): void {
    if (!this.panel) return;
    this._carry(undefined);
    this.notifyListeners();
  }

  /** A page inside the open panel takes the key row's room. */
  setSubPage(isOpen: boolean): void {
    if (!this.panel || isOpen === this._hasSubPage) return;
    this._hasSubPage = isOpen;
    this.notifyListeners();
  }

  setLayout(layout: ReaderAdaptiveLayout): void {
    this._layout = layout;
    this.notifyListeners();
  }

  private _carry(panel: ReaderPanel | undefined): void {
    this._opening = panel && { panel, id: ++this._openings };
    this._hasSubPage = false;
  }
}
