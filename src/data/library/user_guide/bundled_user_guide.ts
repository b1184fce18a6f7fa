import { StateError } from '../../../common/errors.ts';
import type { Files } from '../../../platform/storage/files.ts';
import type { Preferences } from '../../../platform/storage/preferences.ts';
import type { BookTables } from '../book_tables.ts';
import { LocalShelfEntry } from '../local_shelf_entry.ts';

export const userGuideId = 'imp_vuna_user_guide';

/** The version of the files on the device. */
const versionKey = 'vuna.user_guide.version.v1';
const bookPath = 'books/vuna-user-guide.epub';
const coverPath = 'books/vuna-user-guide-cover.png';

/** The guide and its cover as this version of the app brings them. */
export interface UserGuideAssets {
  /** Differs whenever one of the two does. */
  readonly version: string;
  readonly book: () => Promise<Uint8Array>;
  readonly cover: () => Promise<Uint8Array>;
}

/** The user guide's files on the device. */
export class BundledUserGuide {
  constructor(
    private readonly _assets: UserGuideAssets,
    private readonly _files: Files,
    private readonly _preferences: Preferences,
    private readonly _tables: BookTables,
  ) {}

  /** Brings the files up to date and gives the guide's entry, as of the start of time. */
  async prepare(): Promise<LocalShelfEntry> {
    if (!(await this._isUpToDate())) await this._copyFiles();
    return new LocalShelfEntry({
      id: userGuideId,
      title: 'Vuna 使用指南 · User Guide',
      author: 'Vuna',
      relPath: bookPath,
      coverUrl: `local:${coverPath}`,
    });
  }

  private async _isUpToDate(): Promise<boolean> {
    if (this._preferences.getString(versionKey) !== this._assets.version) return false;
    const found = await Promise.all([bookPath, coverPath].map((path) => this._files.exists('documents', path)));
    return !found.includes(false);
  }

  private async _copyFiles(): Promise<void> {
    const book = await this._assets.book();
    if (!(await this._holds(bookPath, book))) {
      await this._tables.forget(userGuideId).catch(() => {
        throw new StateError('使用指南分页缓存更新失败');
      });
      await this._files.write('documents', bookPath, book);
    }
    const cover = await this._assets.cover();
    if (!(await this._holds(coverPath, cover))) await this._files.write('documents', coverPath, cover);
    // Without the mark the next start only compares again.
    await this._preferences.set(versionKey, this._assets.version).catch(() => {});
  }

  private async _holds(path: string, content: Uint8Array): Promise<boolean> {
    if ((await this._files.length('documents', path)) !== content.length) return false;
    const stored = await this._files.read('documents', path);
    return stored.every((byte, i) => byte === content[i]);
  }
}
