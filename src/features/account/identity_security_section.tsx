/*
 * Draws the sign-in methods of the account and turns taps on their rows into calls on one
 * IdentitySecurityState. The section creates that state, starts its load after mounting, and shows
 * a loading row, an error with a retry, or the rows, depending on what the state holds. The page
 * variant puts the same section in a frame with phoneOnly set, which reduces the list to the
 * phone's row. While the state is blocked, the rows have no tap handler.
 */
import { useEffect } from 'react';
import { AppScope } from '../../app/app_scope.ts';
import type { AuthIdentities } from '../../data/session/auth_identities.ts';
import { SecondaryActionButton } from '../../ui/controls/buttons.tsx';
import { AccountFormHint } from '../../ui/forms/account_form.tsx';
import { LoadingRow } from '../../ui/pages/loading_row.tsx';
import { SettingsGroup, SettingsTile } from '../../ui/pages/settings_group.tsx';
import { useOwned } from '../../ui/use_notifier.ts';
import { useBackHandler, useViewContext } from '../../ui/view_context.ts';
import styles from './account.module.css';
import { AccountFrame } from './account_frame.tsx';
import { type IdentitySecurityOptions, IdentitySecurityState, providerName } from './identity_security_state.tsx';

/** For an account that needs a phone. Its route closes with true once it has one. */
export function IdentitySecurityPage() {
  const { tr } = useViewContext();
  return (
    <AccountFrame title={tr('验证并绑定手机号', 'Verify and link a phone number')} testId="bind-phone-page">
      <AccountFormHint
        text={tr(
          '公开评价需要当前账号绑定已验证的手机号。完成后返回原页面，再次确认评价。',
          'A verified phone number is required to post a public review. Link it, then return to confirm your review.',
        )}
      />
      <IdentitySecuritySection phoneOnly />
    </AccountFrame>
  );
}

/** The sign-in methods of the account that is signed in when it appears. */
export function IdentitySecuritySection(options: IdentitySecurityOptions) {
  const context = useViewContext();
  const { tr } = context;
  // The state is made from the options of the render in which this factory runs. Its constructor
  // loads nothing, so the effect below has to start the load.
  const state = useOwned(() => new IdentitySecurityState(context, AppScope.of(context).session, options));
  // React takes an effect's return value for a cleanup function, so void discards the promise of
  // load.
  useEffect(() => void state.load(), [state]);
  useBackHandler(() => state.blocked);
  // Error and identities can be present together: a failed change keeps the loaded list, and the
  // error stands above it. Which retry is offered depends on closeFailed, since loading again does
  // not close an authorization page.
  const { identities, error, busy } = state;
  return (
    <>
      {!identities && !error && <LoadingRow />}
      {error && <AccountFormHint error text={error} testId="identity-security-error" />}
      {error && state.closeFailed && (
        <SecondaryActionButton
          label={tr('重试关闭授权页', 'Try closing authorization again')}
          onTap={busy ? undefined : () => state.retryClose()}
          testId="identity-retry-close"
        />
      )}
      {error && !state.closeFailed && (
        <SecondaryActionButton
          label={tr('重试', 'Retry')}
          onTap={busy ? undefined : () => state.load()}
          testId="identity-refresh"
        />
      )}
      {identities && <MethodRows state={state} identities={identities} phoneOnly={options.phoneOnly ?? false} />}
    </>
  );
}

interface MethodRowsProps {
  readonly state: IdentitySecurityState;
  readonly identities: AuthIdentities;
  /**
   * Leaves out the provider and password rows and selects the other footnote.
   */
  readonly phoneOnly: boolean;
}

function MethodRows({ state, identities, phoneOnly }: MethodRowsProps) {
  const context = useViewContext();
  const { tr } = context;
  const notLinked = tr('未绑定', 'Not linked');
  // The title serves as key because the provider rows come out of a map. Dropping onTap while the
  // state is blocked keeps a second change from starting during the first.
  const row = (testId: string, title: string, value: string, onTap: () => void) => (
    <SettingsTile key={title} {...{ testId, title, value }} chevron onTap={state.blocked ? undefined : onTap} />
  );
  // One provider has two test ids, bind or unbind, according to whether an identity is found for
  // it.
  const providerRow = (provider: 'wechat' | 'apple') => {
    const [name, bound] = [providerName(context, provider), identities.forProvider(provider)];
    if (!bound) return row(`identity-bind-${provider}`, name, notLinked, () => state.link(provider));
    // A hint that equals the provider's key, such as 'wechat' on the WeChat row, tells the user
    // nothing, so the row reads Linked. A hint such as 'Lin' is shown as it is.
    const hint = ['', provider].includes(bound.displayHint) ? tr('已绑定', 'Linked') : bound.displayHint;
    return row(`identity-unbind-${provider}`, name, hint, () => state.unlink(bound));
  };
  // Tapping the phone's row leads to editPhone whether or not a number is linked.
  const phone = identities.forProvider('phone')?.displayHint ?? notLinked;
  return (
    <>
      <SettingsGroup>
        {row('identity-bind-phone', tr('手机号', 'Phone number'), phone, () => state.editPhone())}
        {!phoneOnly && state.linkableProviders.map(providerRow)}
        {!phoneOnly &&
          row(
            identities.passwordSet ? 'change-password-entry' : 'identity-set-password',
            tr('账号密码', 'Account password'),
            identities.passwordSet ? tr('已设置', 'Set') : tr('未设置', 'Not set'),
            () => state.editPassword(),
          )}
      </SettingsGroup>
      <p className={styles.footnote}>
        {phoneOnly
          ? tr(
              '验证新手机号后即可绑定，用于登录和公开评价。',
              'Verify a new phone number to link it for sign-in and public reviews.',
            )
          : tr(
              '绑定信息仅用于登录与账号安全，请至少保留一种可用登录方式。',
              'Linked information is used for sign-in and account security. Keep at least one active sign-in method.',
            )}
      </p>
    </>
  );
}
