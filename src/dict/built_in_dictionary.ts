import { length, sha256 } from '../../assets/dict/ecdict-lite.json';
import url from '../../assets/dict/ecdict-lite.sqlite?url';

/** A dictionary that is part of the app, and the SHA-256 by which its versions are told apart. */
export interface BuiltInDictionary {
  readonly sha256: string;
  readonly length: number;
  load(): Promise<Uint8Array<ArrayBuffer>>;
}

export const builtInDictionary: BuiltInDictionary = {
  sha256,
  length,
  async load() {
    const response = await fetch(url);
    if (!response.ok) throw new Error(`A file of the app is missing: ${url}`);
    return new Uint8Array(await response.arrayBuffer());
  },
};
