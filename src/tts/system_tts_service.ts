import { SerialQueue } from '../common/async/serial_queue.ts';
import { ValueNotifier } from '../common/change_notifier.ts';
import { debugLog, describeError } from '../common/debug_log.ts';
import { type SpeechEngine, WebSpeech } from '../platform/speech.ts';
import { ttsLocaleFor } from './tts_locale.ts';

/** An engine that doesn't answer by then never will. */
const engineTimeout = 5000;

/** Reads aloud what was asked for last; each screen that speaks has a service of its own. No call rejects. */
export class SystemTtsService {
  /** From the moment the engine gets a text until that text has ended. */
  readonly speaking = new ValueNotifier(false);
  private readonly _steps = new SerialQueue();
  private _engine: SpeechEngine | undefined;
  private _generation = 0;

  constructor(private readonly _createEngine: () => SpeechEngine = () => new WebSpeech()) {}

  /** Resolves with true once the text is spoken, with false when it won't be, or when something newer was asked for. */
  async speak(text: string, lang: string, rate: number): Promise<boolean> {
    if (text.trim() === '') return false;
    const generation = ++this._generation;
    const isCurrent = () => generation === this._generation;
    this.speaking.value = false;
    return this._steps.run(async () => {
      try {
        if (!isCurrent()) return false;
        const engine = (this._engine ??= this._createEngine());
        const locale = ttsLocaleFor(lang);
        await inTime(engine.stop());
        if (!isCurrent()) return false;
        await inTime(engine.setLanguage(locale));
        if (!isCurrent()) return false;
        await inTime(engine.setSpeechRate(rate));
        if (!isCurrent()) return false;
        this.speaking.value = true;
        const accepted = await inTime(
          engine.speak(text, () => {
            if (isCurrent()) this.speaking.value = false;
          }),
        );
        if (!isCurrent()) return false;
        if (!accepted) this.speaking.value = false;
        else debugLog(`TTS speak lang=${lang} locale=${locale} rate=${rate} (${text.length} chars)`);
        return accepted;
      } catch (error) {
        if (isCurrent()) this.speaking.value = false;
        // It may still begin when nobody expects it any more.
        this._engine?.stop().catch(() => {});
        debugLog(`TTS speak failed (${lang}): ${describeError(error)}`);
        return false;
      }
    });
  }

  async stop(): Promise<void> {
    this._generation++;
    this.speaking.value = false;
    await this._steps.run(async () => {
      if (this._engine) await inTime(this._engine.stop()).catch(() => {});
    });
  }
}

async function inTime<T>(answer: Promise<T>): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error('The speech engine does not answer.')), engineTimeout);
  });
  return Promise.race([answer, late]).finally(() => clearTimeout(timer));
}
