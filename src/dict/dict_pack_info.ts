import { bookLanguageName } from '../common/book_language.ts';
import type { JsonObject } from '../common/json_values.ts';
import { asInt, textForm } from '../common/json_values.ts';

/** A pack as the service lists it. */
export interface DictPackInfo {
  readonly lang: string;
  readonly name: string;
  readonly version: string;
  /** The size of the download in bytes; 0 when unknown. */
  readonly size: number;
  /** Of the download, in lower-case hexadecimal digits. */
  readonly sha256: string;
  readonly url: string;
}

export function readDictPackInfo(json: JsonObject): DictPackInfo {
  return {
    lang: textForm(json['lang']).trim().toLowerCase(),
    name: textForm(json['name']),
    version: textForm(json['version']),
    size: asInt(json['size']),
    sha256: textForm(json['sha256']).trim().toLowerCase(),
    url: textForm(json['url']),
  };
}

/** What is on the device; empty texts where nothing says so. */
export interface InstalledPack {
  readonly version: string;
  readonly sha256: string;
}

/** All that a screen shows of one language's pack. */
export class DictPackSnapshot {
  constructor(
    readonly lang: string,
    readonly info: DictPackInfo | undefined,
    private readonly _installed: InstalledPack | undefined,
    readonly downloading: boolean,
    /** From 0 to 1. */
    readonly progress: number,
    readonly error: string | undefined,
  ) {}

  get name(): string {
    return this.info?.name || bookLanguageName(this.lang);
  }

  get installed(): boolean {
    return this._installed !== undefined;
  }

  get installedVersion(): string {
    return this._installed?.version ?? '';
  }

  get installedSha256(): string {
    return this._installed?.sha256 ?? '';
  }

  get updateAvailable(): boolean {
    const listed = this.info?.sha256;
    return this.installed && !!listed && listed !== this.installedSha256;
  }
}
