import { apiErrorMessage } from '../../app/api_error_message.ts';
import { CoreScope } from '../../app/core_scope.ts';
import { openReader } from '../../app/routes.tsx';
import { ChangeNotifier } from '../../common/change_notifier.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import { LatestLoad } from '../../common/latest_load.ts';
import { ApiException } from '../../data/api/api_exception.ts';
import { logout } from '../../data/session/account_calls.ts';
import { confirmWithDialog } from '../../ui/layers/vuna_dialog.tsx';
import { showVunaToast } from '../../ui/layers/vuna_toast.tsx';
import type { ViewContext } from '../../ui/view_context.ts';

/** Those rows of the settings that take their time. */
export class SettingsState extends ChangeNotifier {
  private readonly _scope: CoreScope;
  private readonly _cacheBytes = new LatestLoad<number>(() => this.notifyListeners());
  private readonly _running = new Set<'guide' | 'logout'>();

  constructor(private readonly _context: ViewContext) {
    super();
    this._scope = CoreScope.of(_context);
    void this._measureCache();
  }

  get cacheBytes(): number | undefined {
    return this._cacheBytes.value;
  }

  get openingGuide(): boolean {
    return this._running.has('guide');
  }

  get signingOut(): boolean {
    return this._running.has('logout');
  }

  async confirmCleanCache(): Promise<void> {
    const { tr } = this._context;
    const confirmed = await confirmWithDialog(this._context, {
      key: 'cache-confirm',
      title: tr('清理缓存？', 'Clear cache?'),
      text:
        this._scope.edition === 'reader'
          ? tr(
              '仅清理可重新生成的缓存。书籍、分组、查词历史、进度、书签、摘录和笔记均会保留。清除应用数据或删除 App 后，本机数据无法恢复。',
              'Only reusable cache files will be cleared. Books, groups, lookup history, progress, bookmarks, excerpts, and notes will be kept. Clearing app data or deleting the app permanently removes local data.',
            )
          : tr(
              '将删除不在书架上的内置书文件和图片缓存。导入书、在架书和阅读记录不受影响。',
              'This clears cached images and catalog downloads outside your library. Imported books, books in your library, and reading history will be kept.',
            ),
      confirmLabel: tr('清理', 'Clear'),
      confirmKey: 'cache-confirm-ok',
    });
    if (!confirmed) return;
    let outcome = tr('缓存已清理', 'Cache cleared');
    await this._scope.library.cleanCache().catch((error: unknown) => {
      debugLog(`The cache was not cleared: ${describeError(error)}`);
      outcome = tr('清理失败，请重试', 'Could not clear the cache. Try again.');
    });
    await this._measureCache();
    this._toast(outcome);
  }

  async confirmLogout(onSignedOut: (() => void) | undefined): Promise<void> {
    const context = this._context;
    const { tr } = context;
    const confirmed = await confirmWithDialog(context, {
      key: 'logout-confirm',
      title: tr('退出登录？', 'Sign out?'),
      text: tr('退出后本设备将换成新的游客账号。', 'This device will switch to a new guest account.'),
      confirmLabel: tr('退出登录', 'Sign out'),
      confirmKey: 'logout-confirm-ok',
      danger: true,
    });
    if (!confirmed) return;
    try {
      await this._during('logout', logout(this._scope.session));
    } catch (error) {
      const english = 'Could not sign out';
      return this._toast(
        error instanceof ApiException ? apiErrorMessage(context, error, english) : tr('退出失败', english),
      );
    }
    onSignedOut?.();
    if (context.mounted) context.navigator.popToFirst();
  }

  async openUserGuide(): Promise<void> {
    const context = this._context;
    const { session, library } = this._scope;
    const owner = session.localScope;
    try {
      const guide = await this._during('guide', library.ensureUserGuide());
      if (context.isTopRoute && owner.isCurrent(session)) void openReader(context, guide.toShelfBook());
    } catch (error) {
      debugLog(`The user guide did not open: ${describeError(error)}`);
      if (!owner.isCurrent(session)) return;
      this._toast(context.tr('使用指南暂时无法打开，请重试', 'Could not open the user guide. Try again.'));
    }
  }

  private _measureCache(): Promise<unknown> {
    return this._cacheBytes.load(() => this._scope.library.cacheBytes().catch(() => 0));
  }

  private _during<T>(row: 'guide' | 'logout', work: Promise<T>): Promise<T> {
    this._running.add(row);
    this.notifyListeners();
    return work.finally(() => {
      this._running.delete(row);
      this.notifyListeners();
    });
  }

  private _toast(text: string): void {
    if (this._context.mounted) showVunaToast(this._context, text);
  }
}
