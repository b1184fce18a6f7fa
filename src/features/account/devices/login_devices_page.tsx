/*
 * Shows the devices signed in to the account and lets the user sign them out. LoginDevicesPage
 * builds one LoginDevicesState from the app's session, starts it, and chooses what fills the
 * frame: a note that the account changed, the device list, an error with a retry, or a loading
 * sign. Devices lays out the list with its rows and buttons and hands each tap back to the state.
 * The rows hold no state of their own; a missing callback is how they learn that an action is not
 * available now.
 */
import { useEffect } from 'react';
import { AppScope } from '../../../app/app_scope.ts';
import { englishCount } from '../../../common/format/english_count.ts';
import { deviceLabel, lastSeen } from '../../../data/session/device_labels.ts';
import type { DeviceList, LegacyLoginSession, LoginDevice } from '../../../data/session/login_devices.ts';
import { SecondaryActionButton, TextButton } from '../../../ui/controls/buttons.tsx';
import { Icon } from '../../../ui/controls/icons.tsx';
import { ProgressBar } from '../../../ui/controls/progress_bar.tsx';
import { AccountFormCard, AccountFormHint } from '../../../ui/forms/account_form.tsx';
import { EmptyNote } from '../../../ui/pages/empty_note.tsx';
import { ErrorState } from '../../../ui/pages/error_state.tsx';
import { LoadingState } from '../../../ui/pages/loading_state.tsx';
import { useOwned } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { AccountFrame } from '../account_frame.tsx';
import styles from './login_devices_page.module.css';
import { LoginDevicesState } from './login_devices_state.ts';

export function LoginDevicesPage() {
  const context = useViewContext();
  const { tr } = context;
  const state = useOwned(() => new LoginDevicesState(context, AppScope.of(context).session));
  // Runs once for each state object, as that is the sole dependency. The void discards the
  // promise, because React takes whatever an effect returns for its cleanup function.
  useEffect(() => void state.start(), [state]);
  // The list is tested before the message further down, so a failed reload keeps the rows already
  // loaded and puts its text below them. The full-page error appears only when there is no list to
  // show. The owner check comes ahead of both.
  const { list, message } = state;
  // Also serves as the retry of the error page. The frame gets it only once a list exists, so
  // until then reloading is left to the error page's own button.
  const refresh = () => state.refresh();
  return (
    <AccountFrame
      title={tr('登录设备', 'Signed-in devices')}
      busy={state.busy}
      onRefresh={list && refresh}
      testId="login-devices-page"
    >
      {!state.sameOwner ? (
        <EmptyNote text={tr('账号已切换，请返回', 'The account changed. Go back.')} />
      ) : list ? (
        <Devices state={state} list={list} />
      ) : message ? (
        <ErrorState alone message={message} onRetry={refresh} retryTestId="error-retry" />
      ) : (
        <LoadingState />
      )}
    </AccountFrame>
  );
}

/**
 * Expects a loaded list, which is why the page passes it in apart from the state. The empty note
 * looks at both kinds of entry: with no devices but one earlier sign-in, the sum is 1 and the note
 * stays away.
 */
function Devices({ state, list }: { readonly state: LoginDevicesState; readonly list: DeviceList }) {
  const context = useViewContext();
  const { tr } = context;
  const { devices, legacySessions, policy } = list;
  // Builds the tap handler for one device or, without an argument, for all the others. It gives
  // undefined while a sign-out runs, waits for its retry or the list is loading, so a second
  // sign-out cannot start from here. After an unanswered sign-out these buttons stay off until the
  // retry at the bottom settles it.
  const signOut = (device?: LoginDevice) => (state.idle && !state.loading ? () => state.signOut(device) : undefined);
  return (
    <>
      <div className={styles.progress}>{(state.loading || state.busy) && <ProgressBar />}</div>
      {policy.mode === 'enforce' && (
        <AccountFormHint
          text={tr(
            `每个账号最多登录 ${policy.maxDevices} 台设备。最多 ${policy.maxOnlineDevices} 台设备同时使用在线翻译。`,
            `Sign in on up to ${englishCount(policy.maxDevices, 'device')}. Up to ${englishCount(policy.maxOnlineDevices, 'device')} can use online translation at once.`,
          )}
          testId="device-usage-rules"
        />
      )}
      {devices.map((device) => (
        <AccountFormCard key={device.id} testId={`login-device-${device.id}`}>
          <DeviceRow device={device} label={deviceLabel(context, device, devices)} onSignOut={signOut(device)} />
        </AccountFormCard>
      ))}
      {legacySessions.length > 0 && (
        <AccountFormCard>
          <h2 className={styles.heading}>{tr('待确认的旧登录', 'Earlier sign-ins to verify')}</h2>
          {legacySessions.map((login) => (
            <LegacyRow
              key={login.sessionId}
              login={login}
              onVerify={state.idle ? () => state.verifyDevice() : undefined}
            />
          ))}
        </AccountFormCard>
      )}
      {devices.length + legacySessions.length === 0 && <EmptyNote text={tr('暂无设备记录', 'No devices to show')} />}
      <SecondaryActionButton
        label={tr('退出其他设备', 'Sign out other devices')}
        onTap={signOut()}
        testId="logout-other-devices"
      />
      {state.message && <AccountFormHint error text={state.message} testId="device-management-error" />}
      {state.hasPending && (
        <TextButton
          label={tr('重试确认原操作', 'Retry the original operation')}
          onTap={state.busy ? undefined : () => state.retryPending()}
          testId="device-retry-pending"
        />
      )}
    </>
  );
}

interface DeviceRowProps {
  readonly device: LoginDevice;
  readonly label: string;
  /**
   * Undefined while no sign-out may start; the row stays visible and its button simply gets no
   * action.
   */
  readonly onSignOut: (() => void) | undefined;
}

/**
 * The label comes from the caller because it is worked out from the device together with the whole
 * list, which a single row does not have. It also names the group for screen readers, so that the
 * similar "Sign out" buttons can be told apart.
 */
function DeviceRow({ device, label, onSignOut }: DeviceRowProps) {
  const context = useViewContext();
  const { tr } = context;
  return (
    <div className={styles.row} role="group" aria-label={label}>
      <Icon name="device" />
      <div className={styles.texts}>
        <p className={styles.name}>{label}</p>
        {device.current && <p>{tr('本设备', 'This device')}</p>}
        <p>{lastSeen(context, device.lastSeenAt)}</p>
        {device.online && <p>{tr('正在使用在线翻译', 'Using online translation')}</p>}
      </div>
      <SecondaryActionButton label={tr('退出', 'Sign out')} onTap={onSignOut} />
    </div>
  );
}

/**
 * Offers the verify button on the current sign-in alone, since verifying means signing in again
 * here and can do nothing for a session held by another device. Other earlier sign-ins just show
 * their platform and when they were last seen.
 */
function LegacyRow({ login, onVerify }: { readonly login: LegacyLoginSession; readonly onVerify?: () => void }) {
  const context = useViewContext();
  const { tr } = context;
  return (
    <div className={styles.row}>
      <div className={styles.texts}>
        <p className={styles.name}>
          {login.platform}
          {login.current && tr('（本设备）', ' (this device)')}
        </p>
        <p>{lastSeen(context, login.lastSeenAt)}</p>
      </div>
      {login.current && <SecondaryActionButton label={tr('验证', 'Verify')} onTap={onVerify} />}
    </div>
  );
}
