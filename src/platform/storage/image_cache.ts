import { debugLog, describeError } from '../../common/debug_log.ts';
import { sha256Hex } from '../../common/sha256.ts';
import { sum } from '../../common/sum.ts';
import type { Files } from './files.ts';

const folder = 'image_cache';

type RequestHeaders = () => Promise<Record<string, string>>;

interface Loading {
  readonly picture: Promise<Blob>;
  readonly request: AbortController;
  waiting: number;
}

/**
 * Keeps pictures from the network on the device, so that they show without it. Only up to a limit: a browser that is
 * short of room may clear everything, books included.
 */
export class ImageCache {
  private readonly _underWay = new Map<string, Loading>();
  /** Sizes by path, the longest unused first; what this run hasn't shown counts as older than all that it has. */
  private _kept: Promise<Map<string, number>> | undefined;
  /** The same once it has been read: a look for a missing file waits behind all that are being written. */
  private _known: ReadonlyMap<string, number> | undefined;

  constructor(
    private readonly _files: Files,
    private readonly _fetch: typeof fetch = (...request) => fetch(...request),
    private readonly _limit = 64 * 2 ** 20,
  ) {}

  /**
   * Rejects when the picture is neither kept nor to be had. Its request ends once all who wait have given up: after a
   * quick scroll the pictures in sight would else stand in line behind hundreds that have passed.
   */
  load(address: string, headers?: RequestHeaders, giveUp?: AbortSignal): Promise<Blob> {
    const known = this._underWay.get(address);
    const loading = known?.waiting ? known : this._start(address, headers);
    loading.waiting++;
    giveUp?.addEventListener('abort', () => --loading.waiting === 0 && loading.request.abort());
    return loading.picture;
  }

  async byteCount(): Promise<number> {
    return sum((await this._sizes()).values());
  }

  clear(): Promise<void> {
    this._kept = this._known = undefined;
    return this._files.remove('support', folder);
  }

  private _start(address: string, headers: RequestHeaders | undefined): Loading {
    const request = new AbortController();
    const found = this._find(address, headers, request.signal);
    const loading = { picture: found.then(({ picture }) => picture), request, waiting: 0 };
    this._underWay.set(address, loading);
    const forget = () => this._underWay.get(address) === loading && this._underWay.delete(address);
    // Neither slow nor full storage holds back a picture that has arrived.
    found.then(async ({ picture, path, isNew }) => {
      try {
        if (isNew) await this._files.write('support', path, picture);
        await this._noteUse(path, picture.size);
      } catch (error) {
        debugLog(`Image cache: ${describeError(error)}`);
      }
      forget();
    }, forget);
    return loading;
  }

  private async _find(address: string, headers: RequestHeaders | undefined, signal: AbortSignal) {
    const path = `${folder}/${await sha256Hex(new TextEncoder().encode(address))}`;
    const mayBeKept = this._known?.has(path) ?? true;
    const kept = mayBeKept && (await this._files.blob('support', path).then(typed, () => undefined));
    if (kept) return { picture: kept, path, isNew: false };
    const response = await this._fetch(address, { headers: await headers?.(), signal });
    const picture = await response.blob();
    if (!response.ok || !picture.type.startsWith('image/')) throw new Error(`No picture came: ${response.status}`);
    return { picture, path, isNew: true };
  }

  private async _noteUse(path: string, size: number): Promise<void> {
    const kept = await (this._kept ??= this._sizes());
    this._known = kept;
    kept.delete(path);
    kept.set(path, size);
    for (const oldest of kept.keys()) {
      if (oldest === path || sum(kept.values()) <= this._limit) return;
      kept.delete(oldest);
      await this._files.remove('support', oldest);
    }
  }

  private async _sizes(): Promise<Map<string, number>> {
    const paths = (await this._files.list('support', folder)).map((name) => `${folder}/${name}`);
    const lengths = await Promise.all(paths.map((path) => this._files.length('support', path)));
    return new Map(paths.map((path, i) => [path, lengths[i] ?? 0]));
  }
}

/** A file has lost its type. Browsers tell other pictures by their bytes, but not SVG, the only kind that is markup. */
async function typed(file: Blob): Promise<Blob> {
  const isMarkup = (await file.slice(0, 64).text()).trimStart().startsWith('<');
  return isMarkup ? new Blob([file], { type: 'image/svg+xml' }) : file;
}
