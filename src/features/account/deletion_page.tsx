import { useEffect } from 'react';
import { AppScope } from '../../app/app_scope.ts';
import type { LanguageContext } from '../../common/app_language.ts';
import { FilledButton } from '../../ui/controls/buttons.tsx';
import { AccountFormCard, AccountFormHint } from '../../ui/forms/account_form.tsx';
import { useNotifier, useOwned } from '../../ui/use_notifier.ts';
import { useViewContext } from '../../ui/view_context.ts';
import styles from './account.module.css';
import { AccountFrame } from './account_frame.tsx';
import { DeletionState } from './deletion_state.ts';

export interface DeletionPageProps {
  /** Runs once the account is deleted, before the app goes back to its first page. */
  readonly onSignedOut?: (() => void) | undefined;
}

export function DeletionPage({ onSignedOut }: DeletionPageProps) {
  const context = useViewContext();
  const { tr } = context;
  const session = useNotifier(AppScope.of(context).session);
  const state = useOwned(() => new DeletionState(context, onSignedOut));
  useEffect(() => void state.loadAssets(), [state]);
  return (
    <AccountFrame title={tr('注销账号', 'Delete account')} busy={state.busy} testId="deletion-page">
      <AccountFormCard>
        <p className={styles.warning}>
          {tr(
            '确认注销后账号将立即永久注销，无法撤销或恢复。',
            'Confirming permanently deletes your account immediately. You cannot undo this or recover the account.',
          )}
        </p>
        <p className={styles.text}>
          {tr(
            '生词本、阅读进度、书架、书签、笔记及绑定的登录身份将被立即永久清除。',
            'Vocabulary, reading progress, bookshelf, bookmarks, notes and linked sign-in methods will be permanently deleted.',
          )}
        </p>
        <p className={styles.totals} data-testid="deletion-assets">
          {assetLine(context, state.preview)}
        </p>
      </AccountFormCard>
      <AccountFormCard>
        <label className={styles.choice} data-testid="deletion-ack">
          <input
            type="checkbox"
            checked={state.acknowledged}
            onChange={({ target }) => state.acknowledge(target.checked)}
          />
          {tr('我已阅读并知晓上述不可逆注销风险', 'I understand that account deletion is permanent')}
        </label>
        {session.status === 'authed' && (
          <AccountFormHint
            text={tr(
              '提交前需要使用当前账号已绑定的方式再次认证。',
              'Verify your account again with a linked sign-in method before submitting.',
            )}
          />
        )}
        {state.error && <AccountFormHint error text={state.error} testId="server-error" />}
      </AccountFormCard>
      <FilledButton
        danger
        label={tr('立即永久注销', 'Delete permanently now')}
        busy={state.busy}
        onTap={state.acknowledged ? () => state.submit() : undefined}
        testId="deletion-submit"
      />
    </AccountFrame>
  );
}

function assetLine({ tr }: LanguageContext, { value, failure }: DeletionState['preview']): string {
  if (failure !== undefined) return tr('暂时读不到资产数量。', 'Account totals are unavailable.');
  if (!value) return tr('正在读取当前资产…', 'Checking your account data…');
  const { vocabCount, bookCount } = value;
  return tr(`生词 ${vocabCount} 条 · 书架 ${bookCount} 本`, `Vocabulary: ${vocabCount} · Books: ${bookCount}`);
}
