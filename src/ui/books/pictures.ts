import { createContext } from 'react';
import type { Files } from '../../platform/storage/files.ts';
import type { ImageCache } from '../../platform/storage/image_cache.ts';
import { boundedCoverImage, type BoundedImage } from './bounded_cover_image.ts';

/** Names a file under the documents folder. */
export const localPrefix = 'local:';
/** Two or three screens of a phone’s shelf. */
const memoryBudget = 20 * 2 ** 20;
/** Whoever has just been given a picture copies it onto a canvas within this time. */
const timeToDraw = 300;

type CoverHeaders = () => Promise<Record<string, string>>;

const byteCount = ({ bitmap }: BoundedImage) => bitmap.width * bitmap.height * 4;

/** Gives the screens their pictures, from the device or the network, and keeps the latest ones decoded. */
export class Pictures {
  private readonly _decoded = new Map<string, BoundedImage>();
  private _bytes = 0;

  constructor(
    private readonly _files: Files,
    readonly imageCache: ImageCache,
  ) {}

  /** What is decoded already, so that a screen that comes back shows it at once. */
  decoded(address: string, bound: number): BoundedImage | undefined {
    return this._decoded.get(`${bound} ${address}`);
  }

  /** Decodes nothing for one who has given up: a quick scroll passes hundreds. */
  async load(
    address: string,
    bound: number,
    headers: CoverHeaders | undefined,
    giveUp: AbortSignal,
  ): Promise<BoundedImage> {
    const key = `${bound} ${address}`;
    const decoded = this._decoded.get(key);
    if (decoded) return this._keep(key, decoded);
    const source = address.startsWith(localPrefix)
      ? await this._files.blob('documents', address.slice(localPrefix.length))
      : await this.imageCache.load(address, headers, giveUp);
    giveUp.throwIfAborted();
    return this._keep(key, await boundedCoverImage(source, bound));
  }

  /** What was asked for last is dropped last. */
  private _keep(key: string, image: BoundedImage): BoundedImage {
    const kept = this._decoded.get(key) ?? image;
    if (!this._decoded.delete(key)) this._bytes += byteCount(kept);
    this._decoded.set(key, kept);
    this._dropOldest();
    return kept;
  }

  private _dropOldest(): void {
    for (const [key, image] of this._decoded) {
      if (this._bytes <= memoryBudget) return;
      this._decoded.delete(key);
      this._bytes -= byteCount(image);
      setTimeout(() => image.bitmap.close(), timeToDraw);
    }
  }
}

export const PicturesContext = createContext<Pictures | undefined>(undefined);
