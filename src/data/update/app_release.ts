import { FormatError } from '../../common/errors.ts';
import { asObject, type JsonObject } from '../../common/json_values.ts';
import { parseUrl } from '../../common/parse_url.ts';

/** The newest build, as the service describes it. */
export class AppRelease {
  private constructor(
    readonly versionName: string,
    readonly buildNumber: number,
    readonly downloadUrl: URL,
    readonly releaseNotes: string,
    readonly releaseNotesEn: string,
  ) {}

  /** Throws a `FormatError` that names the first bad key. */
  static fromJson(json: JsonObject): AppRelease {
    const read = <T>(key: string, take: (value: unknown) => T | undefined): T => {
      const taken = take(json[key]);
      if (taken === undefined) throw new FormatError(key);
      return taken;
    };
    const versionName = read('version_name', (value) => textOf(value)?.trim() || undefined);
    const buildNumber = read('build_number', (value) => integerFrom(1, value));
    const downloadUrl = read('download_url', (value) => httpsAddress(textOf(value)?.trim() ?? ''));
    read('apk_size_bytes', (value) => integerFrom(0, value ?? 0));
    const notes = read('release_notes', textOf);
    const notesEn = read('release_notes_en', textOf);
    read('apk_sha256', textOf);
    return new AppRelease(versionName, buildNumber, downloadUrl, notes, notesEn);
  }

  get label(): string {
    return `v${this.versionName} (${this.buildNumber})`;
  }

  /** In the other language where there are none in this one. */
  notesFor(english: boolean): string {
    const [chinese, inEnglish] = [this.releaseNotes.trim(), this.releaseNotesEn.trim()];
    return english ? inEnglish || chinese : chinese || inEnglish;
  }
}

/** The answer of one check. Without a release both flags are false. */
export interface AppReleaseCheck {
  readonly latest: AppRelease | undefined;
  readonly updateAvailable: boolean;
  readonly forceUpdate: boolean;
}

export const AppReleaseCheck = {
  fromJson({ latest, update_available: available, force_update: forced }: JsonObject): AppReleaseCheck {
    if (typeof available !== 'boolean' || typeof forced !== 'boolean') throw new FormatError('update flags');
    if (latest === undefined || latest === null)
      return { latest: undefined, updateAvailable: false, forceUpdate: false };
    const release = asObject(latest);
    if (!release) throw new FormatError('latest');
    return { latest: AppRelease.fromJson(release), updateAvailable: available || forced, forceUpdate: forced };
  },
};

/** "" for what is absent, undefined for what is no text. */
function textOf(value: unknown): string | undefined {
  const text = value ?? '';
  return typeof text === 'string' ? text : undefined;
}

function integerFrom(least: number, value: unknown): number | undefined {
  return typeof value === 'number' && Number.isInteger(value) && value >= least ? value : undefined;
}

/** `URL` alone would make a host of the path in "https:///a". */
function httpsAddress(text: string): URL | undefined {
  return /^https:\/\/[^/\\]/i.test(text) ? parseUrl(text) : undefined;
}
