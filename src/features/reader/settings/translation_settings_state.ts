/*
 * Holds which page of the translation settings is open and how far its speech sample has got, and
 * writes changes through the host's settings controller. Opening a page, a new rate, a reset and
 * disposal all pass through stopPreview, which also makes the answer to a pending sample void.
 * Listeners are told after each change of the sample's state.
 */
import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { clamp } from '../../../common/clamp.ts';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import { ReaderSettings } from '../../../engine/settings/reader_settings.ts';
import type { ReaderSettingsController } from '../../../engine/settings/reader_settings_controller.ts';

export type TapPage = 'single' | 'double' | 'triple';
export type TranslationPage = 'main' | 'language' | TapPage;

export const slowestRate = 0.5;
/**
 * Steps in a whole 1.0, so one step is 0.05.
 */
export const rateSteps = 20;

export interface TranslationSettingsHost {
  readonly controller: ReaderSettingsController;
  readonly onSubPageChanged: (isOpen: boolean) => void;
  /** Speaks a sample; true when the speech began. */
  readonly onPreview: () => Promise<boolean>;
  readonly onStopPreview: () => void;
}

/** The page that the translation panel shows, and its sample of speech, which every change silences. */
export class TranslationSettingsPanelState extends ChangeNotifier {
  page: TranslationPage = 'main';
  preview: 'none' | 'asked' | 'started' | 'failed' = 'none';
  /**
   * Raised by each start and stop; a sample whose number is no longer the current one may not
   * touch the state.
   */
  private _previewGeneration = 0;

  constructor(private readonly _host: TranslationSettingsHost) {
    super();
  }

  /**
   * Keeps the shown rate within 0.5 to 1.5 without altering the stored one, so a stored 2 reads as
   * 1.5.
   */
  get rate(): number {
    return clamp(this._host.controller.settings.ttsRate, slowestRate, slowestRate + 1);
  }

  open(page: TranslationPage): void {
    this.page = page;
    this.stopPreview();
    this._host.onSubPageChanged(page !== 'main');
  }

  returnToMain(): void {
    this.open('main');
  }

  changeRate(rate: number): void {
    const ttsRate = Math.round(rate * rateSteps) / rateSteps;
    // Compares with the stored rate, not the clamped one. A slider moving within one step ends
    // here and leaves a running sample alone.
    if (ttsRate === this._host.controller.settings.ttsRate) return;
    this.stopPreview();
    this._host.controller.change({ ttsRate });
  }

  reset(): void {
    this.stopPreview();
    // A fresh ReaderSettings supplies the defaults; picking out five fields keeps the rest, such
    // as the font size, as they are.
    const { targetLang, ttsRate, singleTapAction, doubleTapAction, tripleTapAction } = new ReaderSettings();
    this._host.controller.change({ targetLang, ttsRate, singleTapAction, doubleTapAction, tripleTapAction });
  }

  async startPreview(): Promise<void> {
    if (this.preview === 'asked') return;
    const generation = ++this._previewGeneration;
    this.preview = 'asked';
    this.notifyListeners();
    // A rejection becomes false, so it ends as "failed" just like a sample that did not begin.
    const began = await this._host.onPreview().catch((error: unknown) => {
      debugLog(`Speech sample failed: ${describeError(error)}`);
      return false;
    });
    if (generation !== this._previewGeneration) return;
    this.preview = began ? 'started' : 'failed';
    this.notifyListeners();
  }

  stopPreview(): void {
    this._previewGeneration++;
    this._host.onStopPreview();
    this.preview = 'none';
    this.notifyListeners();
  }

  override dispose(): void {
    super.dispose();
    this.stopPreview();
  }
}
