import { KeyedQueue } from '../../common/async/keyed_queue.ts';
import { appLifecycle } from '../../platform/app_lifecycle.ts';
import { type Files, fileKey } from '../../platform/storage/files.ts';
import { DictionaryDamagedError } from '../dict_damage.ts';
import type { DictEntry } from '../dict_entry.ts';
import type { DictionaryJob, DictionaryJobs, DictionaryReply, DictionaryRequest, Opening } from './dictionary_jobs.ts';

type Result<J extends DictionaryJob> = Awaited<ReturnType<DictionaryJobs[J]>>;

interface Waiting {
  readonly resolve: (value: unknown) => void;
  readonly reject: (reason: Error) => void;
}

/**
 * The one thread that reads dictionary files, wherever they are looked up. Files are named by their path among the
 * app's support files; each is opened when it is first needed.
 */
export class DictionaryThread {
  private readonly _steps = new KeyedQueue();
  private readonly _open = new Set<string>();
  private readonly _waiting = new Map<number, Waiting>();
  private _worker: Worker | undefined;
  private _local: Promise<DictionaryJobs> | undefined;
  private _requests = 0;

  constructor(private readonly _files: Files) {}

  /** Starts the thread and its database library, beside whatever has to happen before a file can be opened. */
  prepare(): void {
    // The opening that follows meets the same failure, and tells it.
    this._send('prepare', []).catch(() => {});
  }

  /** Makes the first look-up as fast as the others. */
  open(path: string): Promise<void> {
    return this._steps.run([path], () => this._ensureOpen(path));
  }

  lookup(path: string, word: string): Promise<DictEntry | undefined> {
    return this._steps.run([path], async () => {
      await this._ensureOpen(path);
      const found = await this._ask('lookup', path, word);
      if (found === 'damaged') throw new DictionaryDamagedError(path);
      return found;
    });
  }

  /** Whether a file is a whole and undamaged pack of the language. */
  isPackOf(path: string, lang: string): Promise<boolean> {
    return this._steps.run([path], async () => {
      if ((await this._tryOpen(path)) === 'damaged') return false;
      try {
        return await this._ask('isPackOf', path, lang);
      } finally {
        await this._close(path);
      }
    });
  }

  /** Runs a change of a file while it is closed; look-ups that come meanwhile wait and then read the new one. */
  change<T>(path: string, work: () => Promise<T>): Promise<T> {
    return this._steps.run([path], async () => {
      await this._close(path);
      return work();
    });
  }

  private async _ensureOpen(path: string): Promise<void> {
    if (this._open.has(path)) return;
    if ((await this._tryOpen(path)) === 'damaged') throw new DictionaryDamagedError(path);
  }

  private async _tryOpen(path: string): Promise<Opening> {
    let opening = await this._ask('open', path);
    // Where the browser lets no page write its file system, only the page can read the file.
    if (opening === 'absent') opening = await this._ask('open', path, await this._files.blob('support', path));
    if (opening === 'open') this._open.add(path);
    return opening;
  }

  private async _close(path: string): Promise<void> {
    if (this._open.delete(path)) await this._ask('close', path);
  }

  private _ask<J extends DictionaryJob>(job: J, path: string, ...more: unknown[]): Promise<Result<J>> {
    return this._send(job, [fileKey('support', path), ...more]) as Promise<Result<J>>;
  }

  private async _send(job: DictionaryJob, input: readonly unknown[]): Promise<unknown> {
    // Tests and tools in Node read in their own thread. The app's build drops this branch and what it loads.
    if (import.meta.env.SSR) {
      this._local ??= import('./dictionary_jobs.ts').then((module) => new module.DictionaryJobs(async () => undefined));
      return (await this._local).run(job, input);
    }
    const worker = (this._worker ??= this._start());
    const id = ++this._requests;
    return new Promise((resolve, reject) => {
      this._waiting.set(id, { resolve, reject });
      worker.postMessage({ id, job, input } satisfies DictionaryRequest);
    });
  }

  private _start(): Worker {
    const worker = new Worker(new URL('./dictionary.worker.ts', import.meta.url), {
      type: 'module',
      name: 'vuna-dictionary',
    });
    worker.onmessage = ({ data }: MessageEvent<DictionaryReply>) => {
      const waiting = this._waiting.get(data.id);
      this._waiting.delete(data.id);
      if ('failure' in data) waiting?.reject(new Error(data.failure));
      else waiting?.resolve(data.value);
    };
    worker.onerror = ({ message }) => this._stop(message || 'The dictionary thread could not be started.');
    // The window that takes over may want to replace a file that this thread has open.
    appLifecycle.addListener(this._onLifecycle);
    return worker;
  }

  private readonly _onLifecycle = (): void => {
    if (appLifecycle.value === 'detached') this._stop('Another window has the dictionaries.');
  };

  private _stop(reason: string): void {
    appLifecycle.removeListener(this._onLifecycle);
    this._worker?.terminate();
    this._worker = undefined;
    this._open.clear();
    for (const { reject } of this._waiting.values()) reject(new Error(reason));
    this._waiting.clear();
  }
}
