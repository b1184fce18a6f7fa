import { sha256Hex } from '../common/sha256.ts';
import { sum } from '../common/sum.ts';
import type { Files } from './files.ts';

const folder = 'image_cache';

/** Keeps pictures from the network on the device, so that they show without it. */
export class ImageCache {
  private readonly _underWay = new Map<string, Promise<Blob>>();

  constructor(
    private readonly _files: Files,
    private readonly _fetch: typeof fetch = (...request) => fetch(...request),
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
    const names = await this._files.list('support', folder);
    const lengths = await Promise.all(names.map((name) => this._files.length('support', `${folder}/${name}`)));
    return sum(lengths.map((length) => length ?? 0));
  }

  clear(): Promise<void> {
    return this._files.remove('support', folder);
  }

  private async _load(address: string, headers?: () => Promise<Record<string, string>>): Promise<Blob> {
    const path = `${folder}/${await sha256Hex(new TextEncoder().encode(address))}`;
    if (await this._files.exists('support', path)) return this._files.blob('support', path);
    const response = await this._fetch(address, { headers: await headers?.() });
    const picture = await response.blob();
    if (!response.ok || !picture.type.startsWith('image/')) throw new Error(`No picture came: ${response.status}`);
    // Full storage must not hide a picture that has arrived.
    await this._files.write('support', path, picture).catch(() => {});
    return picture;
  }
}
