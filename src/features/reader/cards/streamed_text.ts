import type { EventStream } from '../../../common/async/event_stream.ts';
import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import { serviceCode } from '../../../data/api/service_code.ts';
import type {
  AnalyzeDone,
  TranslateDelta,
  TranslateDone,
  TranslateError,
} from '../../../data/translate/translate_events.ts';

interface AiStreaming {
  readonly kind: 'streaming';
  /** Empty until the first piece. */
  readonly text: string;
}

interface AiDone<Done> {
  readonly kind: 'done';
  readonly text: string;
  readonly done: Done;
}

export interface AiFailed extends Pick<TranslateError, 'network' | 'code' | 'pause'> {
  readonly kind: 'failed';
}

export type AiState<Done> = AiStreaming | AiDone<Done> | AiFailed;

/** One translation or analysis, from the request to its end. Disposing it gives the request up. */
export class StreamedText<Done extends TranslateDone | AnalyzeDone = TranslateDone> extends ChangeNotifier {
  private _state: AiState<Done> = { kind: 'streaming', text: '' };
  private _events: EventStream<TranslateDelta | Done | TranslateError> | undefined;

  constructor(
    private readonly _open: () => EventStream<TranslateDelta | Done | TranslateError>,
    private readonly _isCurrent: () => boolean,
  ) {
    super();
    void this._read({ mayRepeat: true });
  }

  get state(): AiState<Done> {
    return this._state;
  }

  /** Empty until the text is finished: pieces are for showing, never for keeping. */
  get wholeText(): string {
    return this._state.kind === 'done' ? this._state.text.trim() : '';
  }

  override dispose(): void {
    super.dispose();
    this._events?.cancel();
  }

  private async _read({ mayRepeat }: { readonly mayRepeat: boolean }): Promise<void> {
    let pieces = '';
    try {
      for await (const event of (this._events = this._open())) {
        if (this.disposed) return;
        if (event.kind === 'delta') {
          this._show({ kind: 'streaming', text: (pieces += event.text) });
        } else if (event.kind !== 'error') {
          const text = event.kind === 'done' ? event.text || pieces : pieces || event.translation;
          this._show({ kind: 'done', text, done: event });
        } else if (event.code === serviceCode.sessionChanged && mayRepeat && this._isCurrent()) {
          // The same reader has a new token, which the service will take.
          return this._read({ mayRepeat: false });
        } else {
          this._show({ kind: 'failed', network: event.network, code: event.code, pause: event.pause });
        }
      }
    } catch (error) {
      debugLog(`A streamed text broke off: ${describeError(error)}`);
      this._show({ kind: 'failed', network: false, code: undefined, pause: undefined });
    }
  }

  private _show(state: AiState<Done>): void {
    this._state = state;
    this.notifyListeners();
  }
}
