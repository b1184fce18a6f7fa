import type { ValueNotifier } from '../../../common/change_notifier.ts';
import type { ReaderSettingsController } from '../../../engine/settings/reader_settings_controller.ts';
import type { SystemTtsService } from '../../../tts/system_tts_service.ts';
import type { OpenReading } from '../open_reading.ts';
import type { ReadingSituation } from '../reading_situation.ts';

/** "refused": the device can't say it. "overtaken": something newer was asked for, or silence. */
export type SpeechOutcome = 'spoken' | 'refused' | 'overtaken';

/** The reading screen's one voice: taps, cards, the selection and the settings' sample take turns at it. */
export class ReadAloud {
  private _generation = 0;
  private _starting = false;

  constructor(
    private readonly _reading: OpenReading,
    private readonly _situation: ReadingSituation,
    private readonly _tts: SystemTtsService,
    private readonly _settings: ReaderSettingsController,
  ) {
    _situation.inForeground.addListener(this.stop);
  }

  get speaking(): ValueNotifier<boolean> {
    return this._tts.speaking;
  }

  /** A text is being read, or about to be. */
  get isRunning(): boolean {
    return this._starting || this.speaking.value;
  }

  /** Gives a test that holds until the next start or stop. */
  undisturbed(): () => boolean {
    const generation = this._generation;
    return () => generation === this._generation;
  }

  /** Tells the reader when the device has no voice for it. */
  async read(text: string, language: string): Promise<void> {
    if ((await this.speak(text, language)) !== 'refused') return;
    this._reading.toast(({ tr }) =>
      tr('当前设备暂不支持此语言朗读', 'Text to speech for this language is unavailable on this device'),
    );
  }

  /** For callers that word a refusal themselves. Resolves when the voice begins, not when it ends. */
  async speak(text: string, language: string): Promise<SpeechOutcome> {
    if (!this._reading.isCurrent() || !this._situation.inForeground.value) return 'overtaken';
    this._generation++;
    const isNewest = this.undisturbed();
    this._starting = true;
    const began = await this._tts.speak(text, language, this._settings.settings.ttsRate);
    if (!isNewest()) return 'overtaken';
    this._starting = false;
    return began ? 'spoken' : 'refused';
  }

  readonly stop = (): void => {
    this._generation++;
    this._starting = false;
    void this._tts.stop();
  };

  dispose(): void {
    this._situation.inForeground.removeListener(this.stop);
    this.stop();
  }
}
