import type { SecureStorage } from './secure_storage.ts';

/** Secrets that live as long as the page: where the browser refuses to store any, and in tests. */
export class MemorySecureStorage implements SecureStorage {
  /** `_beforeChange` may refuse a change by throwing; nothing has happened then. */
  constructor(
    private readonly _secrets = new Map<string, string>(),
    private readonly _beforeChange: (change: string) => void = () => {},
  ) {}

  async read(key: string): Promise<string | undefined> {
    return this._secrets.get(key);
  }

  async write(key: string, value: string): Promise<void> {
    this._beforeChange(`write secret ${key}`);
    this._secrets.set(key, value);
  }

  async remove(key: string): Promise<void> {
    this._beforeChange(`remove secret ${key}`);
    this._secrets.delete(key);
  }
}
