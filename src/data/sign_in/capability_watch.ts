import { ChangeNotifier } from '../../common/change_notifier.ts';
import type { ActionFailure } from './account_action.ts';
import { failureOf } from './account_action.ts';
import type { AuthCapabilities } from './auth_capabilities.ts';

/** The capabilities for a page: not known yet is not "no", and after a failure they are asked for every 5 s. */
export class CapabilityWatch extends ChangeNotifier {
  private _capabilities: AuthCapabilities | undefined;
  private _failure: ActionFailure | undefined;
  private _retry: ReturnType<typeof setTimeout> | undefined;
  private _asking = false;

  constructor(private readonly _ask: () => Promise<AuthCapabilities>) {
    super();
  }

  get capabilities(): AuthCapabilities | undefined {
    return this._capabilities;
  }

  /** Stays until a later request works. With neither this nor capabilities, the first is on its way. */
  get failure(): ActionFailure | undefined {
    return this._failure;
  }

  /** Asks now, unless they are known or on their way. */
  async load(): Promise<void> {
    if (this._capabilities || this._asking || this.disposed) return;
    clearTimeout(this._retry);
    this._asking = true;
    try {
      this._capabilities = await this._ask();
      this._failure = undefined;
    } catch (error) {
      this._failure = failureOf(error);
      if (!this.disposed) this._retry = setTimeout(() => void this.load(), 5000);
    }
    this._asking = false;
    this.notifyListeners();
  }

  override dispose(): void {
    super.dispose();
    clearTimeout(this._retry);
  }
}
