import { dictPackLanguages } from '../common/book_language.ts';
import { ChangeNotifier } from '../common/change_notifier.ts';
import { debugLog, describeError } from '../common/debug_log.ts';
import { FormatError } from '../common/errors.ts';
import { asObject, decodeJson, objectsOf, textForm } from '../common/json_values.ts';
import { sha256Hex } from '../common/sha256.ts';
import { ResourceAuthorizationException } from '../data/api/api_exception.ts';
import type { SessionManager } from '../data/session/session_manager.ts';
import type { SessionScope } from '../data/session/session_scope.ts';
import type { Files } from '../platform/storage/files.ts';
import type { DictPackInfo, InstalledPack } from './dict_pack_info.ts';
import { DictPackSnapshot, readDictPackInfo } from './dict_pack_info.ts';
import type { HttpDictPackRepository } from './dict_pack_repository.ts';
import type { DictRouter } from './dict_router.ts';

export interface DictPackOptions {
  readonly files: Files;
  readonly router: DictRouter;
  readonly session: SessionManager;
  readonly repository: Pick<HttpDictPackRepository, 'dictPacks' | 'downloadBytes'>;
}

/** The downloadable dictionaries: which there are, what is installed and what is under way. One for the whole app. */
export class DictPackStore extends ChangeNotifier {
  private _manifest: ReadonlyMap<string, DictPackInfo> = new Map();
  private _manifestError: string | undefined;
  private _loaded = false;
  private _loading: Promise<void> | undefined;
  private readonly _installed = new Map<string, InstalledPack | undefined>();
  /** Counts the installs and removals of a language, which whoever reads the files meanwhile may have missed. */
  private readonly _changes = new Map<string, number>();
  private readonly _progress = new Map<string, number>();
  private readonly _errors = new Map<string, string>();
  private readonly _downloading = new Set<string>();

  constructor(private readonly _options: DictPackOptions) {
    super();
    _options.router.damaged.listen((lang) => {
      this._setInstalled(lang, undefined);
      this._errors.set(lang, '词典文件不完整或语言不匹配');
      this.notifyListeners();
    });
  }

  /** Why there is no current list of packs, in Chinese; undefined when there is one. */
  get manifestError(): string | undefined {
    return this._manifestError;
  }

  infoFor(lang: string): DictPackInfo | undefined {
    return this._manifest.get(lang);
  }

  isDownloading(lang: string): boolean {
    return this._downloading.has(lang);
  }

  /** Why the last download of the language failed, or why its pack is gone, in Chinese. */
  errorFor(lang: string): string | undefined {
    return this._errors.get(lang);
  }

  snapshot(lang: string): DictPackSnapshot {
    return new DictPackSnapshot(
      lang,
      this.infoFor(lang),
      this._installed.get(lang),
      this.isDownloading(lang),
      this._progress.get(lang) ?? 0,
      this.errorFor(lang),
    );
  }

  async ensureLoaded(): Promise<void> {
    if (!this._loaded) await this.refresh();
  }

  /** Sees what is installed and what the service offers; `manifestError` tells when it could not be asked. */
  async refresh(): Promise<void> {
    await Promise.all(dictPackLanguages.map((lang) => this._readInstalled(lang)));
    this._loading ??= this._loadManifest().finally(() => (this._loading = undefined));
    await this._loading;
    this.notifyListeners();
  }

  /** Downloads and installs a pack, also over an older one, which answers until then. `errorFor` tells how it ended. */
  async download(lang: string): Promise<void> {
    if (!dictPackLanguages.includes(lang) || this.isDownloading(lang)) return;
    const info = this._usableInfo(lang);
    if (!info) {
      this._errors.set(
        lang,
        this._loaded && !this._manifestError ? '词包清单里没有该语言' : '词包清单刷新失败，请重试',
      );
      this.notifyListeners();
      return;
    }
    this._downloading.add(lang);
    this._errors.delete(lang);
    this._progress.set(lang, 0);
    this.notifyListeners();
    const incoming = incomingFile(lang);
    try {
      await this._install(info, incoming);
    } catch (error) {
      debugLog(`dict pack ${lang} download failed: ${describeError(error)}`);
      this._errors.set(lang, error instanceof FormatError ? error.message : '下载失败，请重试');
    } finally {
      await this._options.files.remove('support', incoming).catch(() => {});
      this._downloading.delete(lang);
      this.notifyListeners();
    }
  }

  async delete(lang: string): Promise<void> {
    if (!dictPackLanguages.includes(lang) || this.isDownloading(lang)) return;
    await this._options.router.removeInstalled(lang);
    this._setInstalled(lang, undefined);
    this._errors.delete(lang);
    this._progress.delete(lang);
    this.notifyListeners();
    await this._options.files.remove('support', metaFile(lang));
  }

  private async _install(listed: DictPackInfo, incoming: string): Promise<void> {
    const { files, router, session } = this._options;
    const scope = session.scope;
    const { info, bytes } = await this._fetch(listed, scope);
    scope.check(session);
    const sha256 = await sha256Hex(bytes);
    if (sha256 !== info.sha256 || (info.size > 0 && info.size !== bytes.length)) {
      throw new FormatError('校验失败，已保留原词包');
    }
    await files.write('support', incoming, await gunzip(bytes));
    scope.check(session);
    await router.installFromFile(info.lang, incoming);
    this._setInstalled(info.lang, { version: info.version, sha256 });
    this._progress.set(info.lang, 1);
    const meta = JSON.stringify({ version: info.version, sha256 });
    await files.write('support', metaFile(info.lang), meta).catch((error: unknown) => {
      // The pack works all the same; the next start only can't tell its version.
      debugLog(`dict pack ${info.lang} has no meta file: ${describeError(error)}`);
    });
  }

  /** The address of a pack is good for a while only: once refused, a new list has a fresh one. */
  private async _fetch(info: DictPackInfo, scope: SessionScope) {
    try {
      return { info, bytes: await this._downloadBytes(info, scope) };
    } catch (error) {
      if (!(error instanceof ResourceAuthorizationException)) throw error;
      const { session } = this._options;
      scope.check(session);
      await this.refresh();
      scope.check(session);
      if (this._manifestError) throw new FormatError('词包清单刷新失败，请重试');
      const fresh = this._usableInfo(info.lang);
      if (!fresh) throw error;
      return { info: fresh, bytes: await this._downloadBytes(fresh, scope) };
    }
  }

  private _downloadBytes({ lang, size, url }: DictPackInfo, scope: SessionScope): Promise<Uint8Array<ArrayBuffer>> {
    const { session, repository } = this._options;
    scope.check(session);
    return repository.downloadBytes(url, (received, total) => {
      scope.check(session);
      // The rest is for the installation.
      this._progress.set(lang, Math.min(received / (size || total || received || 1), 0.99));
      this.notifyListeners();
    });
  }

  private _usableInfo(lang: string): DictPackInfo | undefined {
    const info = this.infoFor(lang);
    return info?.url && info.sha256 ? info : undefined;
  }

  private async _loadManifest(): Promise<void> {
    try {
      const listed = objectsOf(await this._options.repository.dictPacks()).map(readDictPackInfo);
      const packs = listed.filter(({ lang }) => dictPackLanguages.includes(lang));
      this._manifest = new Map(packs.map((info) => [info.lang, info]));
      this._manifestError = undefined;
      this._loaded = true;
    } catch (error) {
      debugLog(`dict pack manifest failed: ${describeError(error)}`);
      this._manifestError = '词包清单加载失败';
    }
  }

  private async _readInstalled(lang: string): Promise<void> {
    const { files, router } = this._options;
    // A download that the end of the app cut off.
    if (!this.isDownloading(lang)) await files.remove('support', incomingFile(lang)).catch(() => {});
    const changes = this._changes.get(lang);
    let pack: InstalledPack | undefined;
    if (await files.exists('support', router.installedFile(lang))) {
      const meta = asObject(decodeJson(await files.readText('support', metaFile(lang)).catch(() => undefined)));
      pack = { version: textForm(meta?.['version']), sha256: textForm(meta?.['sha256']).toLowerCase() };
    }
    if (this._changes.get(lang) === changes) this._installed.set(lang, pack);
  }

  private _setInstalled(lang: string, pack: InstalledPack | undefined): void {
    this._changes.set(lang, (this._changes.get(lang) ?? 0) + 1);
    this._installed.set(lang, pack);
  }
}

/** Beside the pack: which version it is. */
const metaFile = (lang: string) => `dict/${lang}.meta.json`;
/** A pack before it is checked. */
const incomingFile = (lang: string) => `dict/${lang}.sqlite.incoming`;

async function gunzip(bytes: Uint8Array<ArrayBuffer>): Promise<Blob> {
  try {
    const content = await new Response(new Blob([bytes]).stream().pipeThrough(new DecompressionStream('gzip'))).blob();
    if (content.size > 0) return content;
  } catch (error) {
    debugLog(`dict pack can't be unpacked: ${describeError(error)}`);
  }
  throw new FormatError('词典包解压失败，已保留原词包');
}
