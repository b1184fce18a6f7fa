/*
 * Shows a dialog with one radio button per signed-in device and resolves to the id of the chosen
 * one. The choice lives in the dialog's own state until the reader confirms; closing the route
 * then carries it to the waiting caller. Nothing is signed out here: the caller acts on the id,
 * and has to treat `undefined` as no choice.
 */
import { useState } from 'react';
import { englishCount } from '../../common/format/english_count.ts';
import { deviceLabel, lastSeen } from '../../data/session/device_labels.ts';
import type { LoginDevice } from '../../data/session/login_devices.ts';
import { FilledButton, SecondaryActionButton } from '../../ui/controls/buttons.tsx';
import { DialogFrame, showVunaDialog } from '../../ui/layers/vuna_dialog.tsx';
import { useViewContext, type ViewContext } from '../../ui/view_context.ts';
import styles from './sign_in_dialogs.module.css';

/** Gives the id of the device to sign out. The dialog has the app's colours, not those of the sign-in page. */
export function selectDevice({ navigator }: ViewContext, devices: readonly LoginDevice[]): Promise<string | undefined> {
  // A tap beside the dialog doesn't dismiss it, so a stray touch can't count as cancelling.
  const options = { key: 'login-device-selection', tapOutsideCloses: false, maxWidth: 440 };
  // Only the navigator is handed on from the caller's context, not the rest of it.
  return showVunaDialog<string>({ navigator }, () => <LoginDeviceSelectionDialog devices={devices} />, options);
}

function LoginDeviceSelectionDialog({ devices }: { readonly devices: readonly LoginDevice[] }) {
  const context = useViewContext();
  // `route` belongs to the dialog. Closing it without a value makes the promise of `selectDevice`
  // resolve to `undefined`; closing it with `selected` passes on the id.
  const { tr, route } = context;
  // Nothing is preselected, and until a device is picked the confirm button gets no `onTap`. With
  // an empty list there is nothing to pick, so cancelling is the only button that acts.
  const [selected, setSelected] = useState<string>();
  const title = tr('选择退出的设备', 'Choose a device to sign out');
  return (
    <DialogFrame
      title={title}
      actions={
        <>
          <SecondaryActionButton
            label={tr('取消', 'Cancel')}
            onTap={() => route.close()}
            testId="device-selection-cancel"
          />
          <FilledButton
            label={tr('退出并继续', 'Sign out and continue')}
            onTap={selected ? () => route.close(selected) : undefined}
            testId="device-selection-confirm"
          />
        </>
      }
    >
      {tr(
        `已登录 ${devices.length} 台设备，请选择一台退出后继续。被退出设备上的本地书籍不会被删除。`,
        `You are signed in on ${englishCount(devices.length, 'device')}. Choose one to sign out before continuing. Local books on the signed-out device will be kept.`,
      )}
      <div role="radiogroup" aria-label={title}>
        {devices.map((device) => (
          <label key={device.id} className={styles.device} data-testid={`select-device-${device.id}`}>
            <input
              type="radio"
              name="device"
              checked={device.id === selected}
              onChange={() => setSelected(device.id)}
            />
            <span>
              {deviceLabel(context, device, devices)}
              <small>{lastSeen(context, device.lastSeenAt)}</small>
            </span>
          </label>
        ))}
      </div>
    </DialogFrame>
  );
}
