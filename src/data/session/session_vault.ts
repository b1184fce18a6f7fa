import { debugLog, describeError } from '../../common/debug_log.ts';
import { asObject, decodeJson } from '../../common/json_values.ts';
import { SerialQueue } from '../../common/serial_queue.ts';
import type { SecureStorage } from '../../platform/secure_storage.ts';
import { AuthTokens, isAuthUuid } from './auth_tokens.ts';

const tokensKey = 'vuna.auth.tokens.v1';
const installationKey = 'vuna.auth.installation.v1';

/**
 * Keeps the session's secrets. Where secure storage refuses them they live as long as the page, and what it holds
 * already stays as it is: a session that can't be read today may be readable tomorrow.
 */
export class SessionVault {
  private readonly _writes = new SerialQueue();
  private _refused = false;
  private _installationId: Promise<string> | undefined;

  constructor(private readonly _storage: SecureStorage) {}

  async readTokens(): Promise<AuthTokens | undefined> {
    const stored = asObject(decodeJson(await this._read(tokensKey)));
    if (!stored) return undefined;
    try {
      return AuthTokens.fromJson(stored['pair']);
    } catch {
      debugLog('The stored session is unreadable.');
      return undefined;
    }
  }

  saveTokens(tokens: AuthTokens | undefined): Promise<void> {
    return this._write(tokensKey, tokens && JSON.stringify({ pair: tokens.toJson() }));
  }

  /** The random name by which the service knows this installation; made at its first use. */
  installationId(): Promise<string> {
    return (this._installationId ??= this._readInstallationId());
  }

  private async _readInstallationId(): Promise<string> {
    const stored = await this._read(installationKey);
    if (stored !== undefined && isAuthUuid(stored)) return stored;
    const made = crypto.randomUUID();
    await this._write(installationKey, made);
    return made;
  }

  private async _read(key: string): Promise<string | undefined> {
    try {
      return await this._storage.read(key);
    } catch (error) {
      this._refused = true;
      debugLog(`Secure storage can't be read: ${describeError(error)}`);
      return undefined;
    }
  }

  private _write(key: string, value: string | undefined): Promise<void> {
    return this._writes.run(async () => {
      if (this._refused) return;
      try {
        await (value === undefined ? this._storage.remove(key) : this._storage.write(key, value));
      } catch (error) {
        debugLog(`Secure storage refused a write: ${describeError(error)}`);
      }
    });
  }
}
