/*
 * Stores each secret encrypted with AES-GCM, beside the random iv it was encrypted with. The one
 * key for all of them is fetched or made at opening, before any secret can be read or written.
 */
import { debugLog, describeError } from '../../common/debug_log.ts';
import type { SecureStorage } from './secure_storage.ts';
import type { WebDatabase } from './web_database.ts';

/** Encrypts under a key that the browser keeps and never hands out. */
export async function openWebSecureStorage(database: WebDatabase, beforeChange: () => void): Promise<SecureStorage> {
  const key = (await database.read('keys', (store) => store.get('secrets'))) ?? (await makeKey(database));
  return {
    async read(name) {
      const secret = await database.read('secrets', (store) => store.get(name));
      if (!secret) return undefined;
      try {
        return new TextDecoder().decode(
          await crypto.subtle.decrypt({ name: 'AES-GCM', iv: secret.iv }, key, secret.data),
        );
      } catch (error) {
        // Nobody can read it any more; as good as absent.
        debugLog(`Secret ${name} is unreadable: ${describeError(error)}`);
        return undefined;
      }
    },
    async write(name, value) {
      beforeChange();
      // AES-GCM must not use an iv twice under one key, so each write draws a new one, even for
      // the same name.
      const iv = crypto.getRandomValues(new Uint8Array(12));
      // Encrypted before the transaction begins: IndexedDB would end one that waits for anything
      // but its own requests.
      const data = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, new TextEncoder().encode(value));
      await database.storeTogether('secrets', { [name]: { iv, data } });
    },
    async remove(name) {
      beforeChange();
      await database.storeTogether('secrets', { [name]: undefined });
    },
  };
}

async function makeKey(database: WebDatabase): Promise<CryptoKey> {
  const made = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
  return database.write('keys', async (store) => {
    // Looks again within the writing transaction: if another window has stored a key meanwhile,
    // that one is used, as secrets may already depend on it.
    const earlier = await store.get('secrets');
    if (!earlier) await store.put(made, 'secrets');
    return earlier ?? made;
  });
}
