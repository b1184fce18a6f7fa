import { ChangeNotifier } from '../../common/change_notifier.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import { FormatError } from '../../common/errors.ts';
import { asObject } from '../../common/json_values.ts';
import { archiveLimits } from '../../engine/book/zip_archive.ts';
import { readHandedOverFile } from '../../platform/handed_over_files.ts';
import { type HostChannel, hostChannel } from '../../platform/host_channel.ts';
import { refineNativeImportError } from './import_messages.ts';

/** A file that another app has handed over. */
export class IncomingBookFile {
  constructor(
    /** The host's name for this hand-over. */
    readonly id: string,
    readonly name: string,
    readonly path: string,
    /** Why the host could not provide the file. */
    readonly error: string | undefined,
    /** It may not come from the reader, who is asked before it is saved. */
    readonly unconfirmed = false,
  ) {}

  /** Throws a `FormatError` with the message for the reader. */
  async readBytes(): Promise<Blob> {
    if (this.error !== undefined) throw new FormatError(refineNativeImportError(this.error, this.name));
    const bytes = await readHandedOverFile(this.path);
    if (bytes.size > archiveLimits.fileBytes) throw new FormatError('文件超过 64 MB');
    return bytes;
  }
}

/** The books that other apps hand over, in the order in which they came. Whoever takes one discards it afterwards. */
export class ExternalBookIntake extends ChangeNotifier {
  private _queue: readonly IncomingBookFile[] = [];
  /** The host may list a file again before it hears that it isn't needed any more. */
  private readonly _seen = new Set<string>();
  private _started: Promise<void> | undefined;

  constructor(private readonly _channel: HostChannel = hostChannel('vuna/file_import')) {
    super();
  }

  get pendingCount(): number {
    return this._queue.length;
  }

  /** Asks for the files that wait already, and hears of new ones from then on. Later calls wait for the same start. */
  start(): Promise<void> {
    if (!this._started) {
      this._channel.setHandler((method) => (method === 'filesAvailable' ? this._drain() : undefined));
      this._started = this._drain();
    }
    return this._started;
  }

  takeNext(): IncomingBookFile | undefined {
    const [next, ...rest] = this._queue;
    if (!next) return undefined;
    this._queue = rest;
    this.notifyListeners();
    return next;
  }

  /** For a file that was taken but not dealt with: it is the next one again. */
  putBack(file: IncomingBookFile): void {
    this._queue = [file, ...this._queue];
    this.notifyListeners();
  }

  async discard(file: IncomingBookFile): Promise<void> {
    this._queue = this._queue.filter(({ id }) => id !== file.id);
    await this._ask('discard', { path: file.path });
    this.notifyListeners();
  }

  private async _drain(): Promise<void> {
    const listed = await this._ask('takePending');
    const files = (Array.isArray(listed) ? listed : []).flatMap((entry: unknown) => {
      const { id, name, path, error, unconfirmed } = asObject(entry) ?? {};
      if (typeof id !== 'string' || typeof name !== 'string' || typeof path !== 'string' || this._seen.has(id))
        return [];
      this._seen.add(id);
      return [
        new IncomingBookFile(id, name, path, typeof error === 'string' ? error : undefined, unconfirmed === true),
      ];
    });
    if (files.length === 0) return;
    this._queue = [...this._queue, ...files];
    this.notifyListeners();
  }

  /** Without a host there is nothing to receive. */
  private async _ask(method: string, args?: unknown): Promise<unknown> {
    try {
      return await this._channel.invoke(method, args);
    } catch (error) {
      debugLog(`Files from other apps, ${method}: ${describeError(error)}`);
      return undefined;
    }
  }
}

/** The one queue of the app; the reader may take from it before any agreement is accepted. */
export const externalBookIntake = new ExternalBookIntake();
