import { type ReactNode, useEffect, useId, useRef } from 'react';
import { parsePhoneNumber } from '../../common/phone_number.ts';
import { IconButton, TextButton } from '../../ui/controls/buttons.tsx';
import { codeInput, verbatimInput } from '../../ui/forms/input_kinds.ts';
import { type TextElement, TextInput, type TextInputProps } from '../../ui/forms/text_input.tsx';
import { useViewContext } from '../../ui/view_context.ts';
import { AgreementRow } from './agreement_row.tsx';
import styles from './form_view.module.css';
import { Feedback, LoginButton, StatusBlock } from './login_elements.tsx';
import type { SignInState } from './sign_in_state.ts';
import type { Message } from './sign_in_texts.ts';

interface FormProps {
  readonly state: SignInState;
}

/** One of the two forms with all that stands around it. */
export function FormView({ state, method }: FormProps & { readonly method: 'sms' | 'password' }) {
  const { tr } = useViewContext();
  const title = useRef<HTMLHeadingElement>(null);
  // The button that led here has gone with the home view, and the focus with it.
  useEffect(() => title.current?.focus({ preventScroll: true }), []);
  const isSms = method === 'sms';
  const canGoBack = state.blocked ? !state.exiting : !state.disabled;
  return (
    <div className={styles.view}>
      <IconButton
        icon="back"
        tooltip={tr('返回', 'Back')}
        onTap={canGoBack ? () => state.close() : undefined}
        testId="login-method-back"
      />
      <div className={styles.column}>
        <header>
          <h1 ref={title} tabIndex={-1}>
            {isSms ? tr('验证码登录', 'Sign in with a code') : tr('密码登录', 'Sign in with a password')}
          </h1>
          <p className={styles.hint}>
            {isSms
              ? tr('未注册的手机号验证后将自动创建账号', 'Verifying a new phone number creates an account.')
              : tr('使用你的 Vuna 账号继续阅读', 'Use your Vuna account to keep reading')}
          </p>
        </header>
        {state.blocked ? (
          <StatusBlock state={state} />
        ) : isSms ? (
          <SmsForm state={state} />
        ) : (
          <PasswordForm state={state} />
        )}
        <Feedback state={state} />
      </div>
      <AgreementRow state={state} />
    </div>
  );
}

function SmsForm({ state }: FormProps) {
  const { tr } = useViewContext();
  const { forms, disabled } = state;
  const { secondsToResend: seconds, whySmsIsUnavailable } = forms;
  const code = useRef<TextElement>(null);
  const usable = !disabled && forms.smsEnabled;
  const send = async () => (await forms.sendSms()) && code.current?.focus();
  return (
    <form className={styles.fields}>
      {whySmsIsUnavailable && (
        <p className={styles.hint} data-testid="sms-unavailable">
          {tr(...whySmsIsUnavailable)}
        </p>
      )}
      <PhoneField
        state={state}
        autoComplete="tel-national"
        onSubmit={() => code.current?.focus()}
        testId="phone-field"
      />
      <Field
        {...codeInput}
        ref={code}
        placeholder={tr('输入验证码', 'Enter verification code')}
        value={forms.texts.code}
        onChange={(text) => forms.setCode(text)}
        enterKeyHint="done"
        readOnly={disabled}
        onSubmit={() => forms.signInWithCode()}
        testId="sms-code-field"
        suffix={
          <TextButton
            label={seconds > 0 ? tr(`${seconds} 秒后重发`, `Resend in ${seconds}s`) : tr('获取验证码', 'Get code')}
            onTap={usable && seconds === 0 ? send : undefined}
            testId="sms-send"
          />
        }
      />
      <LoginButton
        primary
        label={tr('登录', 'Sign in')}
        disabled={!usable}
        onTap={() => forms.signInWithCode()}
        testId="sms-login"
      />
    </form>
  );
}

function PasswordForm({ state }: FormProps) {
  const { tr } = useViewContext();
  const { forms, disabled } = state;
  const { passwordVisible: visible, fieldErrors } = forms;
  const password = useRef<TextElement>(null);
  return (
    <form className={styles.fields}>
      <PhoneField
        state={state}
        autoComplete="username"
        error={fieldErrors.phone}
        onSubmit={() => password.current?.focus()}
        testId="password-phone-field"
      />
      <Field
        {...verbatimInput}
        ref={password}
        type={visible ? 'text' : 'password'}
        placeholder={tr('密码', 'Password')}
        value={forms.texts.password}
        onChange={(text) => forms.setPassword(text)}
        autoComplete="current-password"
        enterKeyHint="done"
        readOnly={disabled}
        error={fieldErrors.password}
        onSubmit={() => forms.signInWithPassword()}
        testId="password-field"
        suffix={
          <IconButton
            icon={visible ? 'eye' : 'eye-off'}
            size={20}
            tooltip={visible ? tr('隐藏密码', 'Hide password') : tr('显示密码', 'Show password')}
            onTap={disabled ? undefined : () => forms.togglePasswordVisible()}
            testId="login-password-visibility"
          />
        }
      />
      <LoginButton
        primary
        label={tr('手机号密码登录', 'Sign in with phone number and password')}
        disabled={disabled}
        onTap={() => forms.signInWithPassword()}
        testId="submit-button"
      />
      <p className={styles.hint} data-testid="password-phone-hint">
        {tr('请输入已绑定的手机号和密码', 'Use your linked phone number and password.')}
      </p>
    </form>
  );
}

function PhoneField({ state, ...field }: FormProps & Omit<FieldProps, 'value' | 'onChange'>) {
  const { tr } = useViewContext();
  return (
    <Field
      {...field}
      type="tel"
      prefix="+86"
      placeholder={tr('手机号', 'Phone number')}
      value={state.forms.texts.phone}
      onChange={(text) => state.forms.setPhone(text)}
      // Only a whole number is tidied: one that is typed with "+86" must be able to pass through "+8".
      filter={(text) => parsePhoneNumber(text)?.slice(3) ?? text}
      enterKeyHint="next"
      readOnly={state.disabled}
    />
  );
}

interface FieldProps extends TextInputProps {
  readonly suffix?: ReactNode;
  readonly error?: Message | undefined;
}

function Field({ prefix, suffix, error, ...input }: FieldProps) {
  const { tr } = useViewContext();
  const id = useId();
  return (
    <div>
      <div className={styles.field}>
        {prefix && <label htmlFor={id}>{prefix}</label>}
        <TextInput
          {...input}
          id={id}
          aria-label={input.placeholder}
          aria-invalid={error !== undefined}
          aria-describedby={error && `${id}-error`}
        />
        {suffix}
      </div>
      {error && (
        <p id={`${id}-error`} className={styles.error} role="alert">
          {tr(...error)}
        </p>
      )}
    </div>
  );
}
