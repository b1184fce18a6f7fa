import { debugLog, describeError } from '../common/debug_log.ts';

/** The service worker puts what is shared with the app under the same names, which begin with the time. */
const cacheName = 'vuna-handed-over';
const folder = '/handed-over/';
const nameHeader = 'x-file-name';
const errorHeader = 'x-error';
/** Only the reader opens files in the app. Whatever else waits may come from anybody. */
const openedHeader = 'x-opened';

declare global {
  interface Window {
    /** Where an installed app opens files of the system. */
    readonly launchQueue?: {
      setConsumer(consumer: (launch: { readonly files: readonly FileSystemFileHandle[] }) => void): void;
    };
  }
}

/** What the channel "vuna/file_import" answers where no native app does: files shared with the app, or opened in it. */
export async function answerFileImport(method: string, args: unknown): Promise<unknown> {
  if (!('caches' in globalThis)) return undefined;
  const cache = await caches.open(cacheName);
  if (method === 'discard') {
    await cache.delete((args as { readonly path: string }).path);
    return undefined;
  }
  if (method !== 'takePending') return undefined;
  const paths = (await cache.keys()).map((request) => new URL(request.url).pathname).sort();
  return Promise.all(
    paths.map(async (path) => {
      const headers = (await cache.match(path))?.headers;
      const read = (header: string) => decodeURIComponent(headers?.get(header) ?? '');
      return {
        id: path.slice(folder.length),
        name: read(nameHeader),
        path,
        error: read(errorHeader) || undefined,
        unconfirmed: !headers?.has(openedHeader),
      };
    }),
  );
}

/** Calls back whenever the system has opened files in the app. */
export function followOpenedFiles(onFiles: () => void): void {
  window.launchQueue?.setConsumer(async ({ files }) => {
    try {
      const cache = await caches.open(cacheName);
      for (const [i, handle] of files.entries()) {
        const file = await handle.getFile();
        const headers = { [nameHeader]: encodeURIComponent(file.name), [openedHeader]: 'true' };
        await cache.put(`${folder}${Date.now() + i}-${crypto.randomUUID()}`, new Response(file, { headers }));
      }
      if (files.length > 0) onFiles();
    } catch (error) {
      debugLog(`An opened file was not read: ${describeError(error)}`);
    }
  });
}

/** Reads a file at a path that the host has named. */
export async function readHandedOverFile(path: string): Promise<Blob> {
  const response = path.startsWith(folder) ? await (await caches.open(cacheName)).match(path) : await fetch(path);
  if (!response?.ok) throw new Error('The file is gone.');
  return response.blob();
}
