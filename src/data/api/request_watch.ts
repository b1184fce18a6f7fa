import { TransportError } from './transport_error.ts';

interface Limits {
  readonly timeout?: number;
  readonly silence?: number;
  readonly signal?: AbortSignal;
}

/** Ends one request when it takes too long, when its caller gives it up or when its client closes. */
export class RequestWatch {
  private readonly _controller = new AbortController();
  private readonly _silence: number;
  private readonly _caller: AbortSignal | undefined;
  private readonly _deadline: ReturnType<typeof setTimeout> | undefined;

  constructor(
    { timeout = 15_000, silence = Infinity, signal }: Limits,
    private readonly _onEnd: () => void,
  ) {
    this._silence = silence;
    this._deadline = this._abortAfter(timeout);
    this._caller = signal;
    if (signal?.aborted) this._giveUp();
    else signal?.addEventListener('abort', this._giveUp);
  }

  get signal(): AbortSignal {
    return this._controller.signal;
  }

  /** Waits for the next step of the request, no longer than it may be silent. */
  async wait<T>(step: Promise<T>): Promise<T> {
    const timer = this._abortAfter(this._silence);
    let leave = () => {};
    // The step may not know the signal, or be late to notice it.
    const aborted = new Promise<never>((_, reject) => {
      leave = () => reject(this.signal.reason);
      if (this.signal.aborted) leave();
      else this.signal.addEventListener('abort', leave);
    });
    try {
      return await Promise.race([step, aborted]);
    } catch (error) {
      throw this.signal.aborted ? this.signal.reason : new TransportError('connection', { cause: error });
    } finally {
      clearTimeout(timer);
      this.signal.removeEventListener('abort', leave);
    }
  }

  close(): void {
    this._controller.abort(new TransportError('connection'));
  }

  /** Ends the request, whether or not its reply was read to the end. */
  end(): void {
    clearTimeout(this._deadline);
    this._caller?.removeEventListener('abort', this._giveUp);
    this._controller.abort(new TransportError('connection'));
    this._onEnd();
  }

  private readonly _giveUp = (): void => this._controller.abort(this._caller!.reason);

  private _abortAfter(milliseconds: number): ReturnType<typeof setTimeout> | undefined {
    if (!Number.isFinite(milliseconds)) return undefined;
    return setTimeout(() => this._controller.abort(new TransportError('timeout')), milliseconds);
  }
}
