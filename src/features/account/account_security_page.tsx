import { useEffect } from 'react';
import { AppScope } from '../../app/app_scope.ts';
import { ensureRegistered, openLoginDevices } from '../../app/routes.tsx';
import { resolveUserDisplayName } from '../../data/session/profile_display.ts';
import type { MeProfile } from '../../data/session/user_profile.ts';
import type { AuthIntent } from '../../data/sign_in/auth_provider.ts';
import { ErrorState } from '../../ui/pages/error_state.tsx';
import { LoadingState } from '../../ui/pages/loading_state.tsx';
import { SettingsGroup, SettingsTile, type SettingsTileProps } from '../../ui/pages/settings_group.tsx';
import { useOwned } from '../../ui/use_notifier.ts';
import { useViewContext } from '../../ui/view_context.ts';
import { AccountFrame, Stack } from './account_frame.tsx';
import { AccountSecurityState } from './account_security_state.ts';
import { DeletionPage, type DeletionPageProps } from './deletion_page.tsx';
import { NicknamePage } from './forms/nickname_page.tsx';
import { IdentitySecuritySection } from './identity_security_section.tsx';

/** Who is signed in, and the way to everything that can be changed about the account. */
export function AccountSecurityPage({ onSignedOut }: DeletionPageProps) {
  const context = useViewContext();
  const { tr } = context;
  const state = useOwned(() => new AccountSecurityState(AppScope.of(context).session));
  useEffect(() => state.start(), [state]);
  const { value: me, failure, loading } = state.profile;

  // It outlives the list that it is tapped in: a sign-in makes that anew.
  const signIn = async (intent: AuthIntent) => {
    if ((await ensureRegistered(context, intent)) === 'success') context.route.close();
  };
  return (
    <AccountFrame title={tr('账号与安全', 'Account and security')} testId="account-security-page">
      {failure !== undefined ? (
        <ProfileUnavailable state={state} />
      ) : !me ? (
        <LoadingState />
      ) : (
        <Stack key={state.ownerKey} inert={loading}>
          {me.accountType === 'guest' ? (
            <GuestRows me={me} onSignIn={signIn} />
          ) : (
            <AccountRows me={me} state={state} onSignedOut={onSignedOut} />
          )}
        </Stack>
      )}
    </AccountFrame>
  );
}

function GuestRows({ me, onSignIn }: { readonly me: MeProfile; readonly onSignIn: (intent: AuthIntent) => void }) {
  const { tr } = useViewContext();
  return (
    <>
      <ProfileRows id={me.id} value={tr('游客', 'Guest')} />
      <SettingsGroup>
        <SettingsTile
          title={tr('验证后注册', 'Verify to create an account')}
          onTap={() => onSignIn('saveLearning')}
          testId="bind-entry"
        />
        <SettingsTile
          title={tr('登录已有账号', 'Sign in to an existing account')}
          onTap={() => onSignIn('profile')}
          testId="login-entry"
        />
      </SettingsGroup>
    </>
  );
}

interface AccountRowsProps extends DeletionPageProps {
  readonly me: MeProfile;
  readonly state: AccountSecurityState;
}

function AccountRows({ me, state, onSignedOut }: AccountRowsProps) {
  const context = useViewContext();
  const { tr, navigator } = context;
  const leadsTo = (open: () => void) => ({ chevron: true, onTap: state.blocked ? undefined : open });
  const editNickname = async () => {
    if (await navigator.push<boolean>('/nickname', () => <NicknamePage me={me} />)) await state.reload();
  };
  return (
    <>
      <ProfileRows id={me.id} value={resolveUserDisplayName(me)} {...leadsTo(editNickname)} />
      <IdentitySecuritySection onChanged={state.reload} onBlockedChanged={state.setBlocked} />
      <SettingsGroup>
        <SettingsTile
          title={tr('登录设备', 'Signed-in devices')}
          {...leadsTo(() => openLoginDevices(context))}
          testId="login-devices-entry"
        />
        <SettingsTile
          title={tr('注销账号', 'Delete account')}
          danger
          {...leadsTo(() => navigator.push('/deletion', () => <DeletionPage onSignedOut={onSignedOut} />))}
          testId="deletion-entry"
        />
      </SettingsGroup>
    </>
  );
}

function ProfileUnavailable({ state }: { readonly state: AccountSecurityState }) {
  const { tr } = useViewContext();
  const account = state.offlineAccount;
  if (!account) return <ErrorState alone onRetry={state.reload} retryTestId="error-retry" />;
  return (
    <>
      <ProfileRows id={account.id} value={account.name} />
      <ErrorState
        message={tr('修改账号与安全设置需要联网', 'Connect to the internet to change account and security settings.')}
        onRetry={state.reload}
        retryTestId="error-retry"
      />
    </>
  );
}

function ProfileRows({ id, ...nameRow }: { readonly id: string } & Omit<SettingsTileProps, 'title'>) {
  const { tr } = useViewContext();
  return (
    <SettingsGroup>
      <SettingsTile {...nameRow} title={tr('昵称', 'Display name')} testId="account-nickname" />
      <SettingsTile title="ID" value={id} />
    </SettingsGroup>
  );
}
