import { ChangeNotifier } from '../../common/change_notifier.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import type { SessionManager } from '../session/session_manager.ts';
import type { DeviceTarget } from './identity_coordinator.ts';
import { IdentityCoordinator } from './identity_coordinator.ts';

export interface IdentityFlowOptions extends DeviceTarget {
  /** Keeps the coordinator open after such a failure, so that the next `run` can send the very same write again. */
  readonly keepOpenAfter?: (error: unknown) => boolean;
}

/** A page's side of its account changes: each one begins a coordinator and closes it, also when the page is gone. */
export class IdentityFlow extends ChangeNotifier {
  private _kept: IdentityCoordinator | undefined;
  private _unclosed: IdentityCoordinator | undefined;

  constructor(private readonly _session: SessionManager) {
    super();
  }

  /** A native page would not close; no account change can begin until it has. */
  get closeFailed(): boolean {
    return this._unclosed !== undefined;
  }

  /** Ends as `change` does. A failed close shows in `closeFailed` alone. */
  async run<T>(change: (identity: IdentityCoordinator) => Promise<T>, options: IdentityFlowOptions = {}): Promise<T> {
    const identity = this._kept ?? new IdentityCoordinator(this._session, options);
    this._kept = undefined;
    await identity.begin().catch(async (error: unknown) => {
      await this._close(identity);
      throw error;
    });
    try {
      return await change(identity);
    } catch (error) {
      if (!this.disposed && options.keepOpenAfter?.(error)) this._kept = identity;
      throw error;
    } finally {
      if (this._kept !== identity) await this._close(identity);
    }
  }

  async retryClose(): Promise<void> {
    if (this._unclosed) await this._close(this._unclosed);
  }

  override dispose(): void {
    super.dispose();
    if (this._kept) void this._close(this._kept);
  }

  private async _close(identity: IdentityCoordinator): Promise<void> {
    try {
      await identity.close();
      if (this._unclosed === identity) this._unclosed = undefined;
    } catch (error) {
      debugLog(`An authorization stays open: ${describeError(error)}`);
      this._unclosed = identity;
    }
    this.notifyListeners();
  }
}
