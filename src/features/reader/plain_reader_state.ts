import { ChangeNotifier } from '../../common/change_notifier.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import { ReaderEngine } from '../../engine/reader/reader_engine.ts';
import { ReaderSettings } from '../../engine/settings/reader_settings.ts';
import { PlatformTextSegmenter } from '../../engine/text/platform_text_segmenter.ts';
import { RuleTextSegmenter } from '../../engine/text/rule_text_segmenter.ts';
import { safeAreaInsets } from '../../platform/safe_area.ts';

export interface BookToRead {
  /** Under which stores know the book. */
  readonly key: string;
  /** Shown when the book has no title. */
  readonly fileName: string;
  readonly language: string;
  /** Reads the EPUB. */
  read(): Promise<Uint8Array<ArrayBuffer>>;
}

export type PlainReaderPhase = 'opening' | 'reading' | 'failed';

/** One open book with its bar; nothing of it is kept. */
export class PlainReaderState extends ChangeNotifier {
  readonly engine: ReaderEngine;
  private _phase: PlainReaderPhase = 'opening';
  private readonly _updateInsets = () => this.engine.setSafeInsets(safeAreaInsets.value);

  constructor(
    private readonly _book: BookToRead,
    private readonly _loadTextLibrary: () => Promise<void>,
    isDark: boolean,
    private readonly _isEnglish: boolean,
  ) {
    super();
    this.engine = new ReaderEngine(new PlatformTextSegmenter(new RuleTextSegmenter()));
    this.engine.applySettings(new ReaderSettings({ themeColor: isDark ? 'night' : 'white' }));
    this._updateInsets();
    safeAreaInsets.addListener(this._updateInsets);
    this.engine.events.listen((event) => {
      if (event.kind === 'uiToggle') this._toggleBars();
      if (event.kind !== 'hit') return;
      // There is nothing to show for a piece of text but the bars.
      this.engine.clearHitHighlight();
      if (event.hit.kind === 'word') this._toggleBars();
    });
  }

  get phase(): PlainReaderPhase {
    return this._phase;
  }

  get showsBars(): boolean {
    return this.engine.chromeVisible;
  }

  get title(): string {
    return this.engine.book?.title || this._book.fileName;
  }

  async open(): Promise<void> {
    const { key, fileName, language } = this._book;
    this._setPhase('opening');
    try {
      const [bytes] = await Promise.all([this._book.read(), this._loadTextLibrary()]);
      await this.engine.open(bytes, key, fileName, language, { english: this._isEnglish });
      this._setPhase('reading');
    } catch (error) {
      if (this.disposed) return;
      debugLog(`The book did not open: ${describeError(error)}`);
      this._setPhase('failed');
    }
  }

  override dispose(): void {
    safeAreaInsets.removeListener(this._updateInsets);
    this.engine.dispose();
    super.dispose();
  }

  private _toggleBars(): void {
    this.engine.setChromeVisible(!this.engine.chromeVisible);
    this.notifyListeners();
  }

  private _setPhase(phase: PlainReaderPhase): void {
    this._phase = phase;
    this.notifyListeners();
  }
}
