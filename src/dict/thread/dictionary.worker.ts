import { describeError } from '../../common/debug_log.ts';
import { storedFile } from '../../platform/storage/stored_file.ts';
import type { DictionaryReply, DictionaryRequest } from './dictionary_jobs.ts';
import { DictionaryJobs } from './dictionary_jobs.ts';
import type { ByteSource } from './read_only_vfs.ts';

declare const self: DedicatedWorkerGlobalScope;

declare global {
  interface FileSystemFileHandle {
    /** The standard library's types don't know the mode. */
    createSyncAccessHandle(options: { readonly mode: 'read-only' }): Promise<FileSystemSyncAccessHandle>;
  }
}

async function openFile(path: string): Promise<ByteSource | undefined> {
  try {
    const file = await storedFile(path);
    // Where this mode isn't known, the file is this thread's alone, which does as well.
    return await file.createSyncAccessHandle({ mode: 'read-only' });
  } catch {
    return undefined;
  }
}

const jobs = new DictionaryJobs(openFile);

self.onmessage = async ({ data: { id, job, input } }: MessageEvent<DictionaryRequest>) => {
  let reply: DictionaryReply;
  try {
    reply = { id, value: await jobs.run(job, input) };
  } catch (error) {
    reply = { id, failure: describeError(error) };
  }
  self.postMessage(reply);
};
