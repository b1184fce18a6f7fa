import { useEffect, useRef } from 'react';
import { Spinner, TextButton } from '../../ui/controls/buttons.tsx';
import { useViewContext } from '../../ui/view_context.ts';
import styles from './login_elements.module.css';
import type { SignInState } from './sign_in_state.ts';
import { statusUnknown } from './sign_in_texts.ts';

export interface LoginButtonProps {
  readonly label: string;
  readonly onTap: () => void;
  readonly disabled: boolean;
  /** Looks the same when it is disabled. */
  readonly steady?: boolean;
  readonly primary?: boolean;
  readonly icon?: string;
  readonly testId: string;
}

export function LoginButton({ label, onTap, disabled, steady, primary, icon, testId }: LoginButtonProps) {
  const look = disabled && !steady ? styles.off : primary ? styles.blue : '';
  return (
    <button
      type="button"
      className={`${styles.button} ${primary ? styles.primary : ''} ${look}`}
      disabled={disabled}
      data-testid={testId}
      onClick={onTap}
    >
      {icon && <img src={icon} alt="" width={20} height={20} />}
      <span>{label}</span>
    </button>
  );
}

/** Why the page was opened, what went wrong, and whether it is at work. */
export function Feedback({ state }: { readonly state: SignInState }) {
  const { tr } = useViewContext();
  const { login, message, native } = state;
  // The reader is in the carrier's page or another app then.
  const elsewhere = native.running && login.phase === 'authorizing';
  const error = message && tr(...message);
  const alert = useRef<HTMLParagraphElement>(null);
  // On a low screen it may come where nobody looks.
  useEffect(() => void alert.current?.scrollIntoView({ block: 'nearest' }), [error]);
  return (
    <div className={styles.feedback}>
      {state.requireCurrentAccount && (
        <p data-testid="same-account-verification">
          {tr(
            '请再次验证当前账号以确认此设备，本机的阅读数据会保留。',
            'Verify your current account again to confirm this device. The reading data on this device stays.',
          )}
        </p>
      )}
      {error && (
        <p ref={alert} className={styles.error} role="alert" data-testid="server-error">
          {error}
        </p>
      )}
      {login.busy && !elsewhere && (
        <div className={styles.busy} role="progressbar" aria-label={tr('请稍候', 'Please wait')}>
          <Spinner size={22} />
        </div>
      )}
    </div>
  );
}

/** Stands where the ways to sign in would, while it is unknown who is signed in. */
export function StatusBlock({ state }: { readonly state: SignInState }) {
  const { tr } = useViewContext();
  const waiting = state.login.busy || state.exiting;
  return (
    <div className={styles.status}>
      <p data-testid="login-status-unknown">{tr(...statusUnknown)}</p>
      <LoginButton
        primary
        label={tr('重试确认账号状态', 'Try verifying your account again')}
        disabled={waiting}
        onTap={() => state.retryStatus()}
        testId="login-retry-status"
      />
      <TextButton
        label={tr('安全退出', 'Sign out securely')}
        onTap={waiting ? undefined : () => state.safeExit()}
        testId="login-safe-exit"
      />
    </div>
  );
}
