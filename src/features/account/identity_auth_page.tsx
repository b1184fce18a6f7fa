/*
 * Lets the owner verify the account on a page of its own and hands the result to whoever asked.
 * The page pushes onto the navigator, builds its state and starts loading the methods; until one
 * is selected or an error appears, it shows progress. The card below the choice follows the
 * selected method. Submitting closes the route with a ticket, which proveIdentity then exchanges
 * for a proof.
 */
import { type TouchEvent, useEffect, useId, useRef } from 'react';
import { AuthProvider } from '../../data/sign_in/auth_provider.ts';
import type { IdentityTicket } from '../../data/sign_in/auth_replies.ts';
import { FilledButton, SecondaryActionButton } from '../../ui/controls/buttons.tsx';
import { ProgressBar } from '../../ui/controls/progress_bar.tsx';
import { AccountFormCard, AccountFormHint, AccountInput } from '../../ui/forms/account_form.tsx';
import { codeInput, hideKeyboard, phoneInput, verbatimInput } from '../../ui/forms/input_kinds.ts';
import type { TextElement, TextInputProps } from '../../ui/forms/text_input.tsx';
import { useOwned } from '../../ui/use_notifier.ts';
import { useViewContext, type ViewContext } from '../../ui/view_context.ts';
import styles from './account.module.css';
import { AccountFrame, Stack } from './account_frame.tsx';
import { type IdentityAuthInputs, IdentityAuthState } from './identity_auth_state.ts';

interface PartProps {
  readonly state: IdentityAuthState;
}

/** Gives the ticket of a verification; none when the page was left without one. The caller closes the flow. */
export function authenticateIdentity(context: ViewContext, inputs: IdentityAuthInputs) {
  // The promise settles with what the route is closed with: submit in the state passes the ticket
  // there.
  return context.navigator.push<IdentityTicket>('/identity-auth', () => <IdentityAuthenticationPage {...inputs} />);
}

/** The proof that one write of the operation carries; none when the owner backs out or the asking page is gone. */
export async function proveIdentity(context: ViewContext, inputs: IdentityAuthInputs): Promise<string | undefined> {
  // The asking page is checked twice: it may be gone before this is called, and again after the
  // long wait for the owner. In both cases no proof is requested.
  const ticket = context.mounted ? await authenticateIdentity(context, inputs) : undefined;
  if (!ticket || !context.mounted) return undefined;
  return inputs.coordinator.proof(ticket, inputs.operation);
}

function IdentityAuthenticationPage(inputs: IdentityAuthInputs) {
  const context = useViewContext();
  const { tr } = context;
  const state = useOwned(() => new IdentityAuthState(context, inputs));
  // Loading begins after the first render and again only for another state object. The void
  // matters because an effect may return nothing but a cleanup function, and start returns a
  // promise.
  useEffect(() => void state.start(), [state]);
  const { selected, error, busy } = state;
  // A drag within the focused input may be moving the caret or a selection, so the keyboard stays.
  // A drag that begins anywhere else puts it away.
  const onDrag = ({ target }: TouchEvent) => target === document.activeElement || hideKeyboard();
  return (
    <AccountFrame title={tr('验证当前账号', 'Verify your account')} busy={busy} testId="identity-auth-page">
      <div onTouchMove={onDrag}>
        <Stack>
          <AccountFormHint text={tr('请验证当前账号，完成后继续安全操作。', 'Verify your account to continue.')} />
          <AccountFormCard>
            {selected || error ? (
              <Methods state={state} />
            ) : (
              <>
                <ProgressBar />
                <AccountFormHint text={tr('正在加载认证方式…', 'Loading verification methods…')} />
              </>
            )}
          </AccountFormCard>
          {selected === 'phoneSms' && <SmsCard state={state} />}
          {selected === 'password' && <PasswordCard state={state} />}
          {error && <AccountFormHint error text={error} testId="identity-error" />}
          <FilledButton
            label={busy ? tr('认证中…', 'Verifying…') : tr('确认认证', 'Verify')}
            busy={busy}
            onTap={selected && (() => state.submit())}
            testId="identity-auth-submit"
          />
        </Stack>
      </div>
    </AccountFrame>
  );
}

/**
 * Linked methods that cannot be used now are listed but disabled, so the owner sees why a familiar
 * one cannot be chosen. The generated id serves both as the heading's reference and as the shared
 * name that makes the radio buttons one group.
 */
function Methods({ state }: PartProps) {
  const { tr } = useViewContext();
  const id = useId();
  // The Record type demands a label for each provider, so adding a provider without one fails to
  // compile.
  const labels: Record<AuthProvider, string> = {
    phoneSms: tr('短信验证码', 'SMS verification code'),
    phoneOneclick: tr('手机号一键认证', 'One-tap phone verification'),
    wechat: tr('微信认证', 'Verify with WeChat'),
    apple: tr('Apple 认证', 'Verify with Apple'),
    password: tr('账号密码', 'Account password'),
  };
  return (
    <div className={styles.stack} role="radiogroup" aria-labelledby={id}>
      <h2 id={id} className={styles.heading}>
        {tr('认证方式', 'Verification method')}
      </h2>
      {state.providers.map((provider) => (
        <label
          key={provider}
          className={styles.choice}
          data-testid={`identity-provider-${AuthProvider.wireName(provider)}`}
        >
          <input
            type="radio"
            name={id}
            checked={provider === state.selected}
            disabled={state.busy || !state.isAvailable(provider)}
            onChange={() => state.select(provider)}
          />
          <span>
            {labels[provider]}
            {!state.isAvailable(provider) && <small>{tr('暂不可用', 'Unavailable')}</small>}
          </span>
        </label>
      ))}
    </div>
  );
}

function SmsCard({ state }: PartProps) {
  const { tr } = useViewContext();
  const code = useRef<TextElement>(null);
  // One slot serves whatever number is typed, so changing the number does not shorten the wait.
  const seconds = state.remaining('typed');
  // Focus moves to the code only when sending succeeded; after a refusal it stays put, with the
  // error shown on the page.
  const send = async () => (await state.sendCode()) && code.current?.focus();
  // The prefix is for display. The state holds the digits without it and puts +86 in front itself
  // when it calls the service.
  return (
    <AccountFormCard>
      <AccountInput
        {...phoneInput}
        {...state.field('phone')}
        label={tr('中国大陆手机号', 'Mainland China phone number')}
        hint={tr('请输入 11 位手机号', 'Enter your 11-digit phone number')}
        prefix="+86 "
        enterKeyHint="next"
        onSubmit={() => code.current?.focus()}
        testId="identity-phone"
      />
      <AccountInput
        {...codeInput}
        {...state.field('code')}
        ref={code}
        label={tr('验证码', 'Verification code')}
        hint={tr('请输入 6 位验证码', 'Enter the 6-digit code')}
        enterKeyHint="done"
        onSubmit={() => state.submit()}
        testId="identity-code"
      />
      <SecondaryActionButton
        label={seconds > 0 ? tr(`${seconds} 秒后重发`, `Resend in ${seconds}s`) : tr('获取验证码', 'Get code')}
        onTap={state.canSend ? send : undefined}
        testId="identity-send-sms"
      />
    </AccountFormCard>
  );
}

/**
 * Where the browser can mask plain text by style, the input gets a class instead of the password
 * type. Other browsers fall back to the password type, so that the characters are still hidden.
 */
function PasswordCard({ state }: PartProps) {
  const { tr } = useViewContext();
  // Browsers offer the saved password in any password field, and then whoever sits before them passes for the owner.
  const obscured: Partial<TextInputProps> = CSS.supports('-webkit-text-security', 'disc')
    ? { className: styles.obscured }
    : { type: 'password' };
  // The order of the spreads counts: a later one replaces equal props of an earlier one, and
  // autoComplete comes after them all so that it stays off.
  return (
    <AccountFormCard>
      <AccountInput
        {...verbatimInput}
        {...obscured}
        {...state.field('password')}
        label={tr('当前账号密码', 'Current account password')}
        hint={tr('请输入密码', 'Enter your password')}
        autoComplete="off"
        enterKeyHint="done"
        onSubmit={() => state.submit()}
        testId="identity-password"
      />
    </AccountFormCard>
  );
}
