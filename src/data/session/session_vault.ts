import { SerialQueue } from '../../common/async/serial_queue.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import { asObject, decodeJson } from '../../common/json_values.ts';
import type { SecureStorage } from '../../platform/storage/secure_storage.ts';
import { AuthTokens, isAuthUuid } from './auth_tokens.ts';
import { UserProfile } from './user_profile.ts';

const tokensKey = 'vuna.auth.tokens.v1';
const invalidKey = (sessionId: string) => `vuna.auth.apple.invalid.${sessionId}`;
const installationKey = 'vuna.auth.installation.v1';

/** The session as it is kept on the device. */
export interface StoredTokens {
  readonly pair: AuthTokens;
  /** Name and picture as the service last told them, for the time without it. */
  readonly display?: UserProfile;
}

/**
 * Keeps the session's secrets. One that can't be read today may be readable tomorrow, so it stays as it is, and what
 * stands in for it lives as long as the page. Only a sign-in replaces such a session.
 */
export class SessionVault {
  private readonly _writes = new SerialQueue();
  private readonly _invalid = new Set<string>();
  private readonly _unread = new Set<string>();
  private _installationId: Promise<string> | undefined;

  constructor(private readonly _storage: SecureStorage) {}

  async readTokens(): Promise<StoredTokens | undefined> {
    const stored = asObject(decodeJson(await this._read(tokensKey)));
    if (!stored) return undefined;
    try {
      const pair = AuthTokens.fromJson(stored['pair']);
      if (pair.user.accountType === 'registered' && (await this._read(invalidKey(pair.sessionId)))) return undefined;
      const display = asObject(stored['display']);
      return { pair, display: display && UserProfile.fromJson(display) };
    } catch {
      debugLog('The stored session is unreadable.');
      return undefined;
    }
  }

  /** False when the write was refused: the next start would find the session before. */
  async saveTokens({ pair, display }: StoredTokens): Promise<boolean> {
    const text = JSON.stringify({ pair: pair.toJson(), display: display?.toJson() });
    if (pair.user.accountType === 'guest' || !this._unread.has(tokensKey)) return this._write(tokensKey, text);
    // Else the next start would be the unread account's again. Where nothing can be stored, memory will do.
    if (await this._store(tokensKey, text)) this._unread.delete(tokensKey);
    return true;
  }

  /** Tells whether the next start will find none. */
  async forgetTokens(): Promise<boolean> {
    return (await this._write(tokensKey, undefined)) || this._write(tokensKey, '');
  }

  /** Marks a session whose Apple credential is gone: it is never read again, nor may a sign-in start from it. */
  markInvalid(sessionId: string, invalid: boolean): Promise<boolean> {
    if (invalid) this._invalid.add(sessionId);
    else this._invalid.delete(sessionId);
    return this._write(invalidKey(sessionId), invalid ? '1' : undefined);
  }

  isInvalid({ pair }: StoredTokens): boolean {
    return this._invalid.has(pair.sessionId);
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
      this._unread.add(key);
      debugLog(`Secure storage can't be read: ${describeError(error)}`);
      return undefined;
    }
  }

  private async _write(key: string, value: string | undefined): Promise<boolean> {
    return this._unread.has(key) || this._store(key, value);
  }

  private _store(key: string, value: string | undefined): Promise<boolean> {
    return this._writes.run(async () => {
      try {
        await (value === undefined ? this._storage.remove(key) : this._storage.write(key, value));
        return true;
      } catch (error) {
        debugLog(`Secure storage refused a write: ${describeError(error)}`);
        return false;
      }
    });
  }
}
