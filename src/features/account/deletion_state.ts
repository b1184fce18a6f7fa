import { AppScope } from '../../app/app_scope.ts';
import { ChangeNotifier } from '../../common/change_notifier.ts';
import { LatestLoad } from '../../common/latest_load.ts';
import { isRefusal, SessionChangedException } from '../../data/api/api_exception.ts';
import { serviceCode } from '../../data/api/service_code.ts';
import type { DeletionPreview } from '../../data/session/account_calls.ts';
import { fetchDeletionPreview, fetchIdentities, requestDeletion } from '../../data/session/account_calls.ts';
import type { SessionManager } from '../../data/session/session_manager.ts';
import type { SessionScope } from '../../data/session/session_scope.ts';
import { failureOf } from '../../data/sign_in/account_action.ts';
import { IdentityFlow } from '../../data/sign_in/identity_flow.ts';
import { confirmWithDialog } from '../../ui/layers/vuna_dialog.tsx';
import { showVunaToast } from '../../ui/layers/vuna_toast.tsx';
import type { ViewContext } from '../../ui/view_context.ts';
import { failureText } from './account_failures.ts';
import { proveIdentity } from './identity_auth_page.tsx';

/** Deletes the account that was signed in when the page opened, and never another. */
export class DeletionState extends ChangeNotifier {
  readonly preview = new LatestLoad<DeletionPreview>(() => this.notifyListeners());
  private readonly _session: SessionManager;
  private readonly _owner: SessionScope;
  private readonly _flow: IdentityFlow;
  private _acknowledged = false;
  private _busy = false;
  private _error: string | undefined;

  constructor(
    private readonly _context: ViewContext,
    private readonly _onSignedOut?: () => void,
  ) {
    super();
    this._session = AppScope.of(_context).session;
    this._owner = this._session.scope;
    this._flow = new IdentityFlow(this._session);
  }

  get acknowledged(): boolean {
    return this._acknowledged;
  }

  get busy(): boolean {
    return this._busy;
  }

  get error(): string | undefined {
    return this._error;
  }

  acknowledge(acknowledged: boolean): void {
    this._acknowledged = acknowledged;
    this.notifyListeners();
  }

  async loadAssets(): Promise<void> {
    const { edition, vocabRepository } = AppScope.of(this._context);
    await this.preview.load(async () => {
      const { vocabCount, bookCount } = await fetchDeletionPreview(this._session);
      // In this edition the words lie on the device, where the service can't count them; they go all the same.
      const onDevice = edition === 'reader' ? (await vocabRepository.stats()).total : 0;
      return { vocabCount: vocabCount + onDevice, bookCount };
    });
  }

  async submit(): Promise<void> {
    if (!this._acknowledged || this._busy) return;
    const { _context: context } = this;
    this._busy = true;
    this._error = undefined;
    this.notifyListeners();
    try {
      if (await this._confirm()) await this._delete();
    } catch (error) {
      // An earlier try has worked, although no word of it came back; the session has cleared the device by now.
      if (isRefusal(error) && error.code === serviceCode.accountDeleted && this._session.status !== 'authed')
        this._leave();
      else this._error = failureText(context, failureOf(error), 'Could not delete your account. Try again.');
    }
    if (this._flow.closeFailed) {
      this._error = context.tr(
        '授权页未能关闭，请返回账号安全后重试',
        'Could not close authorization. Return to Account and Security and try again.',
      );
    }
    this._busy = false;
    this.notifyListeners();
  }

  override dispose(): void {
    this.preview.dispose();
    this._flow.dispose();
    super.dispose();
  }

  private async _delete(): Promise<void> {
    const { _context: context, _session: session } = this;
    if (!this._owner.isCurrent(session) || session.status !== 'authed') throw new SessionChangedException();
    await this._flow.retryClose();
    // Before the flow begins: inside it, a session that was ended elsewhere only ever answers "try again later".
    const identities = await fetchIdentities(session);
    await this._flow.run(async (coordinator) => {
      const proof = await proveIdentity(context, { coordinator, identities, operation: 'delete_account' });
      if (proof === undefined) return;
      await requestDeletion(session, coordinator.check(), proof);
      this._leave();
    });
  }

  private _leave(): void {
    const { _context: context } = this;
    if (this.disposed) return;
    showVunaToast(context, context.tr('账号已注销', 'Account deleted'));
    this._onSignedOut?.();
    context.navigator.popToFirst();
  }

  private _confirm(): Promise<boolean> {
    const { tr } = this._context;
    const consequences = [
      tr(
        '• 确认注销后账号将立即永久注销，无法撤销或恢复。',
        '• Your account will be permanently deleted as soon as you confirm. You cannot undo or recover it.',
      ),
      tr(
        '• 生词本、阅读进度、书架、书签、笔记及绑定的登录身份将被立即永久清除。',
        '• Vocabulary, progress, bookshelf, bookmarks, notes and linked sign-in methods will be permanently removed.',
      ),
    ];
    return confirmWithDialog(this._context, {
      key: 'deletion-confirm',
      title: tr('确认立即永久注销账号？', 'Delete your account permanently now?'),
      text: consequences.join('\n'),
      confirmLabel: tr('立即永久注销', 'Delete permanently now'),
      danger: true,
      confirmKey: 'deletion-confirm-ok',
    });
  }
}
