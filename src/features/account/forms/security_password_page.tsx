/*
 * Draws the page on which an account gets its first password or a new one. A single state object
 * holds the texts and the rules; the fields take their value, change handler and read-only flag
 * from it, and the buttons call its methods. Saving closes the route from within the state, so
 * nothing here navigates.
 */
import { type SyntheticEvent, useState } from 'react';
import { IconButton } from '../../../ui/controls/buttons.tsx';
import { AccountFormHint } from '../../../ui/forms/account_form.tsx';
import { useOwned } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import styles from '../account.module.css';
import { AccountFrame } from '../account_frame.tsx';
import {
  CodeField,
  currentPhoneLabel,
  SaveSection,
  SecurityField,
  type SecurityFieldProps,
} from './security_fields.tsx';
import type { SecurityFormInputs } from './security_form_state.ts';
import { SecurityPasswordState } from './security_password_state.ts';

/**
 * A browser answers the submit of a form by loading a page, which would throw away the running app
 * and the typed texts.
 */
const stay = (event: SyntheticEvent) => event.preventDefault();

/** Its route closes with true once the password is saved. */
export function SecurityPasswordPage(inputs: SecurityFormInputs) {
  const context = useViewContext();
  const { tr } = context;
  const state = useOwned(() => new SecurityPasswordState(context, inputs));
  const title = state.first ? tr('设置账号密码', 'Set an account password') : tr('修改密码', 'Change password');
  // This return has to stay below the hooks above, since React needs the same hooks in the same
  // order on each render. Without a linked number there is nowhere to send the code, so no field
  // is offered.
  if (!state.phone) {
    return (
      <AccountFrame title={title}>
        <AccountFormHint text={tr('请先验证并绑定手机号', 'Verify and link a phone number first')} />
      </AccountFrame>
    );
  }
  const rule = tr(
    '密码至少8位，并同时包含字母和数字。修改后其他设备需要重新登录。',
    'Use at least 8 characters with letters and numbers. After changing your password, sign in again on your other devices.',
  );
  return (
    <AccountFrame title={title} busy={state.busy} testId="security-password-page">
      {/* In one form with the passwords, a password manager takes the code's field for the user name and fills it. */}
      <form onSubmit={stay}>
        <CodeField
          {...state.field('code')}
          label={currentPhoneLabel(context, state.phone)}
          placeholder={tr('请输入短信验证码', 'Enter the SMS verification code')}
          seconds={state.remaining('current')}
          onSend={() => state.sendCode()}
          testId="security-current-code"
          sendTestId="security-send-current"
        />
      </form>
      <form className={styles.stack} onSubmit={stay}>
        <PasswordField
          {...state.field('password')}
          label={tr('新密码', 'New password')}
          placeholder={tr('请输入新密码', 'Enter a new password')}
          testId="security-password"
          toggleTestId="security-password-visibility"
        />
        <PasswordField
          {...state.field('confirmation')}
          label={tr('确认新密码', 'Confirm new password')}
          placeholder={tr('请再次输入新密码', 'Enter the new password again')}
          testId="security-confirm-password"
          toggleTestId="security-confirm-visibility"
        />
      </form>
      <AccountFormHint
        error={state.mismatch}
        text={state.mismatch ? tr('两次输入的新密码不一致', 'The passwords do not match') : rule}
        testId="security-password-hint"
      />
      <SaveSection form={state} onSave={() => state.save()} testId="security-password-save" />
    </AccountFrame>
  );
}

/**
 * Each field keeps its own visibility, so showing the new password leaves its confirmation hidden.
 */
function PasswordField({ toggleTestId, ...field }: SecurityFieldProps & { readonly toggleTestId: string }) {
  const { tr } = useViewContext();
  const [visible, setVisible] = useState(false);
  // The icon shows the present state, the tooltip what a tap will do. A read-only field gets no
  // tap handler, so its visibility stays as it is while a save runs.
  const toggle = (
    <IconButton
      icon={visible ? 'eye' : 'eye-off'}
      size={20}
      tooltip={visible ? tr('隐藏密码', 'Hide password') : tr('显示密码', 'Show password')}
      onTap={field.readOnly ? undefined : () => setVisible(!visible)}
      testId={toggleTestId}
    />
  );
  // Type and autoComplete follow the spread and so win over the caller's values. The value
  // new-password asks password managers to suggest a password instead of filling in the current
  // one.
  return (
    <SecurityField {...field} type={visible ? 'text' : 'password'} autoComplete="new-password" trailing={toggle} />
  );
}
