import { createContext } from 'react';
import type { Files } from '../../platform/files.ts';
import type { ImageCache } from '../../platform/image_cache.ts';
import { boundedCoverImage, type BoundedImage } from './bounded_cover_image.ts';

/** Names a file under the documents folder. */
export const localPrefix = 'local:';
/** About 60 covers of a phone's shelf. */
const memoryBudget = 32 * 2 ** 20;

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

  async load(address: string, bound: number, headers?: () => Promise<Record<string, string>>): Promise<BoundedImage> {
    const key = `${bound} ${address}`;
    const source = address.startsWith(localPrefix)
      ? await this._files.blob('documents', address.slice(localPrefix.length))
      : await this.imageCache.load(address, headers);
    const image = await boundedCoverImage(source, bound);
    if (!this._decoded.has(key)) {
      this._decoded.set(key, image);
      this._bytes += byteCount(image);
      this._dropOldest();
    }
    return image;
  }

  private _dropOldest(): void {
    for (const [key, image] of this._decoded) {
      if (this._bytes <= memoryBudget) return;
      this._decoded.delete(key);
      this._bytes -= byteCount(image);
    }
  }
}

export const PicturesContext = createContext<Pictures | undefined>(undefined);
