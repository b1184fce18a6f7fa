/*
 * Supplies the labelled inputs, the SMS code field and the closing save section from which the
 * security forms are built. CodeField is a SecurityField with a send button in its trailing slot.
 * Enter moves through the inputs of a page and on to its save button, which works because
 * SaveSection marks its wrapper with data-save.
 */
import { type KeyboardEvent, type ReactNode, useId, useRef } from 'react';
import type { LanguageContext } from '../../../common/app_language.ts';
import type { BoundIdentity } from '../../../data/session/auth_identities.ts';
import { FilledButton, TextButton } from '../../../ui/controls/buttons.tsx';
import { AccountFormHint } from '../../../ui/forms/account_form.tsx';
import { codeInput, hideKeyboard, verbatimInput } from '../../../ui/forms/input_kinds.ts';
import { type TextElement, TextInput, type TextInputProps } from '../../../ui/forms/text_input.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import styles from './security_fields.module.css';

export interface SecurityFieldProps extends TextInputProps {
  readonly label: string;
  readonly trailing?: ReactNode;
}

/** A label over a card with one input. */
export function SecurityField({ label, trailing, ...input }: SecurityFieldProps) {
  // Ties the label to its input. Like the Enter handling, it is set after the caller's props, so a
  // caller can override the verbatim defaults but not these.
  const id = useId();
  return (
    <div className={styles.field}>
      <label htmlFor={id}>{label}</label>
      <div className={styles.card}>
        <TextInput {...verbatimInput} {...input} id={id} enterKeyHint="next" onKeyDown={focusNextOnEnter} />
        {trailing}
      </div>
    </div>
  );
}

function focusNextOnEnter({ key, nativeEvent, currentTarget: input }: KeyboardEvent<TextElement>): void {
  // While an input method is composing, Enter picks a candidate, and jumping on would cut off the
  // word.
  if (key !== 'Enter' || nativeEvent.isComposing) return;
  // The query returns document order. Send buttons are not among the stops, so with the fields old
  // code, new number and new code, Enter on the last (index 2) lands on the save button (index 3).
  // It needs an ancestor with data-route.
  const stops = [...input.closest('[data-route]')!.querySelectorAll<HTMLElement>('input, [data-save] button')];
  stops[stops.indexOf(input) + 1]?.focus();
}

export interface CodeFieldProps extends Omit<SecurityFieldProps, 'trailing'> {
  /** Until another code may be sent. */
  readonly seconds: number;
  /** Tells whether a code is on its way. Absent: there is no number to send one to. */
  readonly onSend: (() => Promise<boolean>) | undefined;
  readonly sendTestId: string;
}

/** The field for an SMS code, with the button that asks for one. */
export function CodeField({ seconds, onSend, sendTestId, ...field }: CodeFieldProps) {
  const { tr } = useViewContext();
  const input = useRef<TextElement>(null);
  // All three must hold: a number to send to, a form that is not read-only, and a countdown at 0.
  const canSend = onSend !== undefined && !field.readOnly && seconds === 0;
  // Moves the focus to the input only if a code is really on its way; after a failure it stays
  // where it was.
  const send = async () => (await onSend?.()) && input.current?.focus();
  const button = (
    <div className={styles.send}>
      <TextButton
        label={seconds > 0 ? tr(`${seconds}秒后重发`, `Resend in ${seconds}s`) : tr('发送验证码', 'Send code')}
        muted={!canSend}
        onTap={canSend ? send : undefined}
        testId={sendTestId}
      />
    </div>
  );
  return <SecurityField {...codeInput} {...field} ref={input} trailing={button} />;
}

export function currentPhoneLabel({ tr }: LanguageContext, { displayHint }: BoundIdentity): string {
  return tr(`身份验证 · 当前手机号 ${displayHint}`, `Verify identity · Current number ${displayHint}`);
}

export interface SaveSectionProps {
  /**
   * Asks for just these three members, so any form state that has them fits, whatever its fields.
   */
  readonly form: { readonly busy: boolean; readonly error: string | undefined; readonly canSave: boolean };
  readonly onSave: () => void;
  readonly testId: string;
}

/** The end of a form: what went wrong, and the button. */
export function SaveSection({ form: { busy, error, canSave }, onSave, testId }: SaveSectionProps) {
  const { tr } = useViewContext();
  // The on-screen keyboard goes first, so it does not cover the error or the progress that
  // follows.
  const save = () => {
    hideKeyboard();
    onSave();
  };
  return (
    <>
      {error && <AccountFormHint error text={error} testId="security-form-error" />}
      <div className={styles.save} data-save>
        <FilledButton
          label={busy ? tr('正在保存…', 'Saving…') : tr('保存', 'Save')}
          onTap={canSave ? save : undefined}
          testId={testId}
        />
      </div>
    </>
  );
}
