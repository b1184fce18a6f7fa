import { FormatError, StateError } from '../../common/errors.ts';
import { HttpClient } from '../api/http_client.ts';
import { readPublicData } from '../public/public_client.ts';
import { AppReleaseCheck } from './app_release.ts';

const limits = { subject: '版本检查', maxBytes: 262_144 };

export interface AppReleaseRepository {
  fetch(build: number, channel: string, platform: string): Promise<AppReleaseCheck>;
}

/** Asks the service for the newest build, without an account. */
export class HttpAppReleaseRepository implements AppReleaseRepository {
  private _closed = false;

  constructor(
    private readonly _origin: string,
    private readonly _mayGoOnline: () => boolean,
    private readonly _http = new HttpClient(),
  ) {}

  async fetch(build: number, channel: string, platform: string): Promise<AppReleaseCheck> {
    if (this._closed || !this._mayGoOnline()) throw new StateError('在线功能尚未启用');
    const query = new URLSearchParams({ platform, channel, build: String(build) });
    try {
      const reply = await this._http.send({ method: 'GET', url: `${this._origin}/api/app/v1/app/release?${query}` });
      return AppReleaseCheck.fromJson(await readPublicData(reply, limits, () => new FormatError('版本检查失败')));
    } catch (error) {
      throw this._closed ? new StateError('在线功能已关闭') : error;
    }
  }

  dispose(): void {
    this._closed = true;
    this._http.close();
  }
}
