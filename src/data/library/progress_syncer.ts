import { clamp } from '../../common/clamp.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import type { SessionManager } from '../session/session_manager.ts';
import type { SessionScope } from '../session/session_scope.ts';
import type { HttpBookRepository } from './book_repository.ts';
import type { ReadingPosition } from './reading_positions.ts';
import { percentOf } from './sync/position_upload.ts';

const pause = 5000;

/**
 * Sends the position in one catalogue book while it is read: the last one, once reading has been quiet for 5 s, and
 * never under another account. Neither edition needs it today, as their libraries send positions themselves: it is for
 * one whose library has no book repository.
 */
export class ProgressSyncer {
  private readonly _scope: SessionScope;
  private _over = false;
  private _timer: ReturnType<typeof setTimeout> | undefined;
  private _waiting: ReadingPosition | undefined;
  private _underWay: ReadingPosition | undefined;
  private _lastSent: string | undefined;
  private _upload: Promise<void> = Promise.resolve();

  constructor(
    private readonly _bookId: string,
    private readonly _repository: HttpBookRepository,
    private readonly _session: SessionManager,
  ) {
    this._scope = _session.scope;
    _session.addListener(this._followSession);
  }

  onRelocate(cfi: string, fraction: number): void {
    if (this._over || cfi === '' || cfi === this._waiting?.cfi) return;
    this._stopTimer();
    // Back where the service has the reader already, unless another position is on its way there.
    const isKnown = cfi === (this._underWay?.cfi ?? this._lastSent);
    this._waiting = isKnown ? undefined : { cfi, fraction: clamp(fraction, 0, 1) };
    if (!isKnown) this._timer = setTimeout(() => this._send(), pause);
  }

  /** Nothing is sent any more. */
  invalidate(): void {
    this._over = true;
    this._waiting = undefined;
    this._stopTimer();
    this._session.removeListener(this._followSession);
  }

  /** Sends the last position without waiting, and stops. */
  async dispose(): Promise<void> {
    if (!this._over) {
      this._stopTimer();
      this._send();
      this._over = true;
    }
    await this._upload;
    this.invalidate();
  }

  private readonly _followSession = (): void => {
    if (!this._scope.isCurrent(this._session)) this.invalidate();
  };

  private _send(): void {
    this._upload = this._upload.then(async () => {
      const position = this._waiting;
      if (!position || !this._scope.isCurrent(this._session)) return;
      this._waiting = undefined;
      this._underWay = position;
      try {
        await this._repository.putProgress(this._bookId, position.cfi, percentOf(position.fraction));
        this._lastSent = position.cfi;
      } catch (error) {
        debugLog(`A position was not sent: ${describeError(error)}`);
        // It goes out with the next one, or at the end.
        this._waiting ??= position;
      }
      this._underWay = undefined;
    });
  }

  private _stopTimer(): void {
    clearTimeout(this._timer);
    this._timer = undefined;
  }
}
