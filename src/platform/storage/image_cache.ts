import { debugLog, describeError } from '../../common/debug_log.ts';
import { sha256Hex } from '../../common/sha256.ts';
import { sum } from '../../common/sum.ts';
import type { Files } from './files.ts';

const folder = 'image_cache';

/**
 * Keeps pictures from the network on the device, so that they show without it. Only up to a limit: a browser that is
 * short of room may clear everything, books included.
 */
export class ImageCache {
  private readonly _underWay = new Map<string, Promise<Blob>>();
  /** Sizes by path, the longest unused first; what this run hasn't shown counts as older than all that it has. */
  private _kept: Promise<Map<string, number>> | undefined;

  constructor(
    private readonly _files: Files,
    private readonly _fetch: typeof fetch = (...request) => fetch(...request),
    private readonly _limit = 64 * 2 ** 20,
  ) {}

  /** Rejects when the picture is neither kept nor to be had. */
  load(address: string, headers?: () => Promise<Record<string, string>>): Promise<Blob> {
    const underWay = this._underWay.get(address);
    if (underWay) return underWay;
    const loading = this._load(address, headers).finally(() => this._underWay.delete(address));
    this._underWay.set(address, loading);
    return loading;
  }

  async byteCount(): Promise<number> {
    return sum((await this._sizes()).values());
  }

  clear(): Promise<void> {
    this._kept = undefined;
    return this._files.remove('support', folder);
  }

  private async _load(address: string, headers?: () => Promise<Record<string, string>>): Promise<Blob> {
    const path = `${folder}/${await sha256Hex(new TextEncoder().encode(address))}`;
    const used = (size: number) =>
      void this._noteUse(path, size).catch((error: unknown) => debugLog(`Image cache: ${describeError(error)}`));
    if (await this._files.exists('support', path)) {
      const kept = await this._files.blob('support', path);
      used(kept.size);
      return typed(kept);
    }
    const response = await this._fetch(address, { headers: await headers?.() });
    const picture = await response.blob();
    if (!response.ok || !picture.type.startsWith('image/')) throw new Error(`No picture came: ${response.status}`);
    // Full storage must not hide a picture that has arrived.
    await this._files.write('support', path, picture).then(
      () => used(picture.size),
      () => {},
    );
    return picture;
  }

  private async _noteUse(path: string, size: number): Promise<void> {
    const kept = await (this._kept ??= this._sizes());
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
